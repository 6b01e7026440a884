import type { ModelEndpointConfig, SearchConfig } from '../../../store/shared/records';

/** What is asked of a stored model's service, as that wants it. */
export interface ModelQuestion {
  url: string;
  headers: Record<string, string>;
  body?: string;
}

/** What the settings ask before anything is stored: does the model answer, which others are there, what is left of a plan. */
export type ServiceQuestion =
  | { about: 'model' | 'names' | 'quota'; endpoint: ModelEndpointConfig }
  | { about: 'search'; provider: NonNullable<SearchConfig['provider']>; apiKey: string };

/** Why no answer came. */
export type Silence =
  | 'timeout'
  /** The computer has no network. */
  | 'offline'
  /** It is no address of the web. */
  | 'address'
  | 'unreachable';

export type ServiceAnswer = { status: number; body: string } | { silence: Silence; reason?: string };
