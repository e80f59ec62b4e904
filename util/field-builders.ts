/** What describes the fields of a form, for views and for services: each has its own type of `Field`. */
export function createFieldBuilders<Field extends object>() {
  const builderOf =
    <Preset extends { type: string }>(preset: Preset) =>
    <Options extends Partial<Field> = Record<never, never>>(options?: Options) =>
      ({ ...preset, ...options }) as unknown as Omit<Preset, keyof Options> & Options;

  const builders = {
    text: builderOf({ type: 'text' }),
    textarea: builderOf({ type: 'textarea' }),
    textArea: builderOf({ type: 'textarea' }),
    number: builderOf({ type: 'number' }),
    slider: builderOf({ type: 'slider' }),
    switch: builderOf({ type: 'switch' }),
    toggle: builderOf({ type: 'switch' }),
    bool: builderOf({ type: 'checkbox' }),
    list: builderOf({ type: 'list' }),
    color: builderOf({ type: 'color' }),
    fontFamily: builderOf({ type: 'fontFamily' }),
    fontSize: builderOf({ type: 'fontSize' }),
    mediaGallery: builderOf({ type: 'mediaGallery' }),
    sound: builderOf({ type: 'sound' }),
    timer: builderOf({ type: 'timer' }),
    /** For a field that no input draws. */
    any: builderOf({ type: 'any' }),
  };
  return { builderOf, builders };
}
