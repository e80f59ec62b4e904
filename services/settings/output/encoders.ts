/** Ids of the simple output mode. */
export enum EObsSimpleEncoder {
  x264 = 'x264',
  x264_lowcpu = 'x264_lowcpu',
  nvenc = 'nvenc',
  amd = 'amd',
  qsv = 'qsv',
  jim_nvenc = 'jim_nvenc',
}

/** Ids of the advanced output mode. */
export enum EObsAdvancedEncoder {
  ffmpeg_nvenc = 'ffmpeg_nvenc',
  obs_x264 = 'obs_x264',
  amd_amf_h264 = 'amd_amf_h264',
  obs_qsv11 = 'obs_qsv11',
  jim_nvenc = 'jim_nvenc',
}

/** Each is named like the simple id of its main encoder. */
export enum EEncoderFamily {
  x264 = 'x264',
  qsv = 'qsv',
  nvenc = 'nvenc',
  jim_nvenc = 'jim_nvenc',
  amd = 'amd',
}

const advancedIds: Record<EEncoderFamily, EObsAdvancedEncoder> = {
  x264: EObsAdvancedEncoder.obs_x264,
  qsv: EObsAdvancedEncoder.obs_qsv11,
  nvenc: EObsAdvancedEncoder.ffmpeg_nvenc,
  jim_nvenc: EObsAdvancedEncoder.jim_nvenc,
  amd: EObsAdvancedEncoder.amd_amf_h264,
};

/** The rows of the advanced mode that hold a family's preset and options. */
export const encoderFieldsMap: Record<EEncoderFamily, { preset: string; encoderOptions?: string }> =
  {
    x264: { preset: 'preset', encoderOptions: 'x264opts' },
    nvenc: { preset: 'preset' },
    jim_nvenc: { preset: 'preset' },
    qsv: { preset: 'target_usage' },
    amd: { preset: 'QualityPreset' },
  };

/** Takes the ids of both modes. */
export function obsEncoderToEncoderFamily(id: unknown): EEncoderFamily | undefined {
  if (id === EObsSimpleEncoder.x264_lowcpu) return EEncoderFamily.x264;
  return Object.values(EEncoderFamily).find(family => family === id || advancedIds[family] === id);
}

/** Takes a simple id or a family. */
export function toAdvancedEncoder(id: unknown): EObsAdvancedEncoder | undefined {
  const family = id === EObsSimpleEncoder.x264_lowcpu ? EEncoderFamily.x264 : String(id);
  return Object.hasOwn(advancedIds, family) ? advancedIds[family as EEncoderFamily] : undefined;
}
