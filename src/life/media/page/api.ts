declare module '../../../shell/start/page/modules' {
  interface Modules {
    renderMediaCollection(): void;
  }
}

export {};
