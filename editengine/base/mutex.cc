#include "base/mutex.h"

#include "base/log_message.h"

namespace {

constexpr int kNoError = 0;

}  // namespace

// The checks spell the null pointer as it appears in the log.

Mutex::~Mutex() { CHECK(0 == pthread_mutex_destroy(&pthread_mutex_)); }

void Mutex::Lock() { CHECK(0 == pthread_mutex_lock(&pthread_mutex_)); }

void Mutex::Unlock() { CHECK(0 == pthread_mutex_unlock(&pthread_mutex_)); }

CondVar::~CondVar() { CHECK(0 == pthread_cond_destroy(&cv_)); }

void CondVar::SignalAll() { CHECK(0 == pthread_cond_broadcast(&cv_)); }

void CondVar::Wait(Mutex* mu) { CHECK(0 == pthread_cond_wait(&cv_, &mu->pthread_mutex_)); }

RWMutex::RWMutex() { CHECK(pthread_rwlock_init(&mutex_, __null) == kNoError); }

RWMutex::~RWMutex() { CHECK(pthread_rwlock_destroy(&mutex_) == kNoError); }

void RWMutex::ReaderLock() { CHECK(pthread_rwlock_rdlock(&mutex_) == kNoError); }

void RWMutex::ReaderUnlock() { CHECK(pthread_rwlock_unlock(&mutex_) == kNoError); }

void RWMutex::WriterLock() { CHECK(pthread_rwlock_wrlock(&mutex_) == kNoError); }

void RWMutex::WriterUnlock() { CHECK(pthread_rwlock_unlock(&mutex_) == kNoError); }
