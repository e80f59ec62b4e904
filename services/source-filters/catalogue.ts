import { $t } from 'services/i18n';

/** What the types of filters are called, in the order in which they are offered. */
export const getFilterNames = (): Record<string, string> => ({
  mask_filter: $t('Image Mask/Blend'),
  crop_filter: $t('Crop/Pad'),
  gain_filter: $t('Gain'),
  color_filter: $t('Color Correction'),
  scale_filter: $t('Scaling/Aspect Ratio'),
  scroll_filter: $t('Scroll'),
  gpu_delay: $t('Render Delay'),
  color_key_filter: $t('Color Key'),
  clut_filter: $t('Apply LUT'),
  sharpness_filter: $t('Sharpen'),
  chroma_key_filter: $t('Chroma Key'),
  async_delay_filter: $t('Video Delay (Async)'),
  noise_suppress_filter: $t('Noise Suppression'),
  noise_gate_filter: $t('Noise Gate'),
  compressor_filter: $t('Compressor'),
  vst_filter: $t('VST 2.x Plugin'),
  face_mask_filter: $t('Face Mask Plugin'),
  invert_polarity_filter: $t('Invert Polarity'),
  limiter_filter: $t('Limiter'),
  expander_filter: $t('Expander'),
  shader_filter: $t('Shader'),
  hdr_tonemap_filter: $t('HDR Tone Mapping (Override)'),
  nv_greenscreen_filter: $t('NVIDIA Background Removal'),
});

/** Values are pictures among the shared resources, which `scripts/build-presets.mjs` computes. */
export const getPresets = (): { title: string; value: string }[] => [
  { title: $t('None'), value: '' },
  { title: $t('Grayscale'), value: 'luts/grayscale.png' },
  { title: $t('Sepiatone'), value: 'luts/sepia.png' },
  { title: $t('Dramatic'), value: 'luts/gazing.png' },
  { title: $t('Flashback'), value: 'luts/muted.png' },
  { title: $t('Inverted'), value: 'luts/inverted.png' },
  { title: $t('Action Movie'), value: 'luts/cool_tone.png' },
  { title: $t('Hearth'), value: 'luts/warm_tone.png' },
  { title: $t('Wintergreen'), value: 'luts/green_tone.png' },
  { title: $t('Heat Map'), value: 'luts/heat_map.png' },
  { title: $t('Cel Shade'), value: 'luts/cel_shade.png' },
];
