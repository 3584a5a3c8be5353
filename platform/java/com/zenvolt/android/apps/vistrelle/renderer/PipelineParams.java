package com.zenvolt.android.apps.vistrelle.renderer;

/** The whole state of one edit; editengine/editing/mobile/pipeline_params.h describes the fields of the same names. */
public class PipelineParams {
  public float lightStrength;
  public float colorStrength;
  public float popStrength;
  public float vignetteStrength;
  public float vignetteCenterX = 0.5f;
  public float vignetteCenterY = 0.5f;

  public boolean applyCrop = true;
  public float rotateAngle;
  public float straightenAngle;
  public float cropLeft;
  public float cropTop;
  public float cropRight = 1;
  public float cropBottom = 1;

  public int look;
  public float lookIntensity = 0.5f;

  public float zoomScale = 1;
  public float zoomCenterX = 0.5f;
  public float zoomCenterY = 0.5f;
  public float ruleOfThirdsOpacity;
  public int ruleOfThirdsCount = 3;
  public float bannerOpacity;
  public float cropAngle;
  public float marginLeft;
  public float marginTop;
  public float marginRight;
  public float marginBottom;
  public boolean easterEggShow;
  public float easterEggX;
  public float easterEggY;
  public float easterEggAngle;
  public int easterEggFrame;

  public float exposure;
  public float brightness;
  public float contrast;
  public float highlights;
  public float midtones;
  public float shadows;
  public float blackPoint;
  public float saturation;
  public float temperature;
  public float tint;
  public float saturationSkinTone;
  public float saturationDeepBlue;
}
