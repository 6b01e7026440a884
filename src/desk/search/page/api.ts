declare module '../../../shell/start/page/modules' {
  interface Modules {
    openSearch(): void;
  }
}

export {};
