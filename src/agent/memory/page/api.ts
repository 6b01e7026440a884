declare module '../../../shell/start/page/modules' {
  interface Modules {
    renderMemoryBank(): void;
  }
}

export {};
