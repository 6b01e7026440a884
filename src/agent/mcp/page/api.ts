declare module '../../../shell/start/page/modules' {
  interface Modules {
    refreshMcpPresetsPanel(): void;
    refreshMcpCustomServers(): void;
  }
}

export {};
