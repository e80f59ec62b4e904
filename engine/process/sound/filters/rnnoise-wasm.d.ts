declare module '@echogarden/rnnoise-wasm' {
  const load: () => Promise<unknown>;
  export default load;
}
