/**
 * Adds the security page's refresh to the shared `Modules` type.
 */
declare module '../../../shell/modules/page/modules' {
  interface Modules {
    refreshSecurityAudit(): void;
  }
}

/**
 * Makes this a module: `declare module` then extends the interface.
 */
export {};
