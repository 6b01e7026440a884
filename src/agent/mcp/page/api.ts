/**
 * Types alone: tells the compiler of two more calls on `Modules`.
 */
declare module '../../../shell/modules/page/modules' {
  interface Modules {
    refreshMcpPresetsPanel(): void;
    refreshMcpCustomServers(): void;
  }
}

/**
 * Makes this a module, which `declare module` needs to extend another.
 */
export {};
