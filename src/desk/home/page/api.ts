declare module '../../../shell/modules/page/modules' {
  interface Modules {
    initWelcomePage(): void; // publishes the next entry
    updateWelcomeData(): void; // all cards of the home page; also published as updateWelcomePage
    scrollToCenterSmooth(element: HTMLElement): void;
    openHelp(section?: string): void;
    closeHelp(): void; // Escape must close it through this
    helpData: {
      sections: { id: string; title: string }[];
      content: Record<string, string>;
      getSearchText(id: string): string;
      getSectionTitle(id: string): string;
    }; // read only
  }
}

export {};
