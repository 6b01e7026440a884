declare module '../../../shell/start/page/modules' {
  interface Modules {
    refreshSecurityAudit(): void;
  }
}

export {};
