/** For each type of source or transition whose file is backed up, the setting that names it. */
export const backedUpSettings: Record<string, string | undefined> = {
  ffmpeg_source: 'local_file',
  image_source: 'file',
  obs_stinger_transition: 'path',
  game_capture: 'user_placeholder_image',
};
