declare module '../../../shell/modules/page/modules' {
  interface Modules {
    initWorkModeModule(): void;
    WM: { undoShortcut(redo: boolean): boolean }; // false: nothing done, the recycle bin's turn
  }
}

export {};
