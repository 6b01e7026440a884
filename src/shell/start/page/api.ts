declare module '../../../shell/start/page/modules' {
  interface Modules {
    VERSION: string;
  }
}

export {};
