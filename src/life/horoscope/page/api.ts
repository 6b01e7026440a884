declare module '../../../shell/modules/page/modules' {
  interface Modules {
    Zodiac: { renderEntry(): void };
  }
}

export {};
