/**
 * Adds renderMediaCollection to the shared Modules interface through declaration merging.
 */
declare module '../../../shell/modules/page/modules' {
  interface Modules {
    renderMediaCollection(): void;
  }
}

export {};
