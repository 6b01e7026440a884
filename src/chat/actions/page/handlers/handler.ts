import type { ActionType, ChatAction } from '../../shared/actions';

/** Carries out one action. A `Refusal` or any other error means that it wasn't done. */
export type Handler = (action: ChatAction) => void;

/** What an action is going to do, as far as its own fields don't tell. */
export interface Forecast {
  /** Fields of the action as its handler will understand them, such as the text of the task that a keyword means. */
  fields?: Record<string, unknown>;
  lines?: string[];
}

export type HandlersOf<Type extends ActionType> = Record<Type, Handler>;
/** Each fails where the handler would. */
export type ForecastsOf<Type extends ActionType> = Partial<Record<Type, (action: ChatAction) => Forecast>>;

/** The only record by its name in this field, or the names of them all. */
export function affected(field: string, names: string[]): Forecast {
  return names.length === 1 ? { fields: { [field]: names[0] } } : { lines: names };
}
