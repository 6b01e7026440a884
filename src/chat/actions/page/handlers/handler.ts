import type { ActionType, ChatAction } from '../../shared/actions';

/** Carries out one action. A `Refusal` or any other error means that it wasn't done. */
export type Handler = (action: ChatAction) => void;

/** The names of the records that an action is going to change or remove; fails where its handler would. */
export type Targets = (action: ChatAction) => string[];

export type HandlersOf<Type extends ActionType> = Record<Type, Handler>;
export type TargetsOf<Type extends ActionType> = Partial<Record<Type, Targets>>;
