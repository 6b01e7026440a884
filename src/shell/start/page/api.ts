declare module './modules' {
  interface Modules {
    VERSION: string;
  }
}

export {};
