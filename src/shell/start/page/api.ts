/**
 * Adds `VERSION` to the typed registry that page features share.
 */
declare module '../../modules/page/modules' {
  interface Modules {
    VERSION: string;
  }
}

export {};
