/** Which canvas: the main one, or the second one of dual output. */
export type CanvasDisplay = 'horizontal' | 'vertical';
