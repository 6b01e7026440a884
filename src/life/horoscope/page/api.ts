declare module '../../../shell/start/page/modules' {
  interface Modules {
    Zodiac: { renderEntry(): void };
  }
}

export {};
