declare module '../../../shell/modules/page/modules' {
  interface Modules {
    /** Fills the persona editor, if that has not worked yet. */
    refreshPersonaEditor(): void;
  }
}

export {};
