export type * from './agent';
export type * from './agent-progress';
export type * from './chat';
export type * from './common';
export type * from './companion';
export type * from './desk';
export type * from './shell';
