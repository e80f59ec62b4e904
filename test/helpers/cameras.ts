/** Tells the engine's model of the test's worker that this camera is the only device. */
export async function plugInCamera(id: string, resolutions: string[] = []) {
  const { setDevices } = await import('engine/binding/devices');
  setDevices({ inputAudio: [], outputAudio: [], video: [{ id, description: id, resolutions }] });
}
