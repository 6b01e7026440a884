declare module '../../modules/page/modules' {
  interface Modules {
    exportData(): void;
    /** Opens the file chooser. */
    importData(): void;
    /** Asks first. */
    clearAllData(): Promise<void>;
  }
}

export {};
