/**
 * Lets TypeScript accept an import of this module name, with `any` as its type.
 */
declare module 'virtual:icons.css';
