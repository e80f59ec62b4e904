const absolute = { position: 'absolute' } as const;

/** The `styles` of a kit's modal that, with `getContainer={false}`, covers only its page. */
export const withinPage = { mask: absolute, wrapper: absolute };
