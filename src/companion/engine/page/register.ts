import { registerEngine } from './engine';

export function registerCompanion(): void {
  registerEngine();
}
