declare module '../../../shell/modules/page/modules' {
  interface Modules {
    renderMemoryBank(): void;
  }
}

export {};
