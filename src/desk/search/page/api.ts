declare module '../../../shell/modules/page/modules' {
  interface Modules {
    openSearch(): void;
  }
}

export {};
