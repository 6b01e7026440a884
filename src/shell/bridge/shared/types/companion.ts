/*
 * Types only, nothing that runs: the routes of the float window, its interaction switches, a patch
 * for its behaviour, and events told apart by `type`, which decides the shape of `payload`.
 */
import type { FloatBehavior } from '../../../store/shared/records';

export type FloatRoute =
  | 'welcome'
  | 'ai'
  | 'agent'
  | 'calendar'
  | 'memo'
  | 'finance'
  | 'study'
  | 'stickynotes'
  | 'workmode'
  | 'challenge'
  | 'exercise'
  | 'pet'
  | 'settings';
export interface FloatInteract {
  poke: boolean;
  pokeCombo: boolean;
  hold: boolean;
  approach: boolean;
  tease: boolean;
}
/**
 * `Partial` reaches one level deep, so `interact` is taken out and added again as partial: `{
 * interact: { poke: false } }` is a valid patch.
 */
export type FloatBehaviorPatch = Partial<Omit<FloatBehavior, 'interact'>> & { interact?: Partial<FloatInteract> };
export type PetBusDetail =
  | { type: 'pomodoro_done' | 'focus_start'; payload: { minutes: number } }
  | { type: 'focus_end'; payload: { completed: boolean } }
  | { type: 'txn_added'; payload: { type: 'income' | 'expense'; amount: number } }
  | { type: 'exercise_done'; payload: { date: string } }
  | { type: 'diary_added'; payload: { id: string; length: number } }
  | { type: 'placard_task' | 'placard_today'; payload: { count: number } }
  | { type: 'placard_birthday'; payload?: undefined }
  | { type: 'appearance'; payload?: undefined }; // the look was saved; never on the bus itself
