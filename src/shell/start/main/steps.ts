import type { MainContext } from './context';

export interface StartStep {
  /** Names the step in the log when it fails. */
  name: string;
  run(context: MainContext): void;
}

/**
 * Runs the steps in their order, without yielding: no page is heard before all channels have their handlers.
 * A step that fails costs its own feature and nothing else.
 */
export function runSteps(context: MainContext, steps: readonly StartStep[]): void {
  for (const step of steps) {
    try {
      step.run(context);
    } catch (error) {
      context.log.error(`[init] 特性「${step.name}」初始化失败（已隔离，不影响其余功能）:`, error);
    }
  }
}
