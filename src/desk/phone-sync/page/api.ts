declare module '../../../shell/modules/page/modules' {
  interface Modules {
    UserID: {
      init(): Promise<string>; // before the router and the home page
      getId(): string; // "" before the first start has made it
    };
  }
}

export {};
