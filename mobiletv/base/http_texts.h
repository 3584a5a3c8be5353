#pragma once

// Status lines and content types of HTTP replies. Not in use today.
inline constexpr const char* HTTP_OK = "200 OK";
inline constexpr const char* HTTP_PARTIALCONTENT = "206 Partial Content";
inline constexpr const char* HTTP_RANGE_NOT_SATISFIABLE = "416 Requested Range Not Satisfiable";
inline constexpr const char* HTTP_REDIRECT = "301 Moved Permanently";
inline constexpr const char* HTTP_NOTMODIFIED = "304 Not Modified";
inline constexpr const char* HTTP_FORBIDDEN = "403 Forbidden";
inline constexpr const char* HTTP_NOTFOUND = "404 Not Found";
inline constexpr const char* HTTP_BADREQUEST = "400 Bad Request";
inline constexpr const char* HTTP_INTERNALERROR = "500 Internal Server Error";
inline constexpr const char* HTTP_NOTIMPLEMENTED = "501 Not Implemented";
inline constexpr const char* MIME_PLAINTEXT = "text/plain";
inline constexpr const char* MIME_HTML = "text/html";
