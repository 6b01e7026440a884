import type { Day, Iso, Ms } from './common';

export type { ProxyConfig } from '../../../../base/net/shared/proxy';

export interface ModelEndpointConfig {
  baseUrl: string;
  apiKey: string;
  model: string;
}
export type DataArea =
  | 'diary'
  | 'tasks'
  | 'finance'
  | 'study'
  | 'stickynotes'
  | 'weather'
  | 'workspace'
  | 'challenge'
  | 'exercise'
  | 'lifesim';
export interface AiConfig extends ModelEndpointConfig {
  persona?: 'default' | 'custom'; // default "default"
  permissions?: DataArea[]; // in this order; always holds "weather"
  thinkingDefault?: boolean; // default false
}
export interface VisionConfig extends ModelEndpointConfig {
  enabled?: boolean; // default true
}
export interface SearchConfig {
  provider?: 'bocha' | 'firecrawl' | 'tavily' | 'serper'; // default "bocha"
  apiKey: string;
}
/** Sealed as a whole, and only on this computer. */
export interface OtherService {
  form: string; // the settings' form in which it was typed
  service: string; // host, or id of a search service
  apiKey: string;
  baseUrl?: string;
  model?: string;
}
export interface ModelPreset extends ModelEndpointConfig {
  id: string; // "preset_" ms36 "_" r5
  name: string;
  provider: string; // id of a provider row, "custom" when unknown
  needsKey: boolean;
  createdAt: Iso | '';
  isSeed: boolean; // made by the one-time migration, never listed
}
export interface ChatMessage {
  id: string; // "msg_" ms "_" r6
  role: 'user' | 'assistant';
  content: string;
  ts: Ms;
  sources?: { title: string; url: string }[]; // at most 6
}
/** What a reply wants to write into the user's tools, and what became of it. */
export interface ChatCard {
  id: string; // of the reply
  asked: Ms; // the moment that "今天" counts from
  words?: string; // what the user had said
  isPart?: boolean; // the reply had more, which nobody can read
  entries: CardEntry[];
  claims?: 'open' | 'off'; // without entries: the reply only says that it has written something; "off": the user knows
}
export interface CardEntry {
  action: { type: string; [field: string]: unknown };
  state: 'open' | 'writing' | 'written' | 'failed' | 'cancelled' | 'replaced'; // "writing": confirmed, perhaps not done yet
  line?: string; // what it was about, once it isn't open any more
  problem?: string; // why it failed
  made?: Ms; // in the ids of what it makes
}
export interface MemoryEntry {
  id: string; // "mem_" ms "_" r6
  type: string; // any text, "experience" when missing
  content: string; // at most 150 characters
  valence: string; // any text, "neutral" when missing
  importance: number; // 1 to 5
  emotion_tags: string[]; // at most 5
  created_at: Ms;
  updated_at?: Ms;
}
export interface AiUserProfileMeta {
  lastUpdatedDate?: Day;
  profileVersion?: number; // 2; any other value is stale
  updatedAt?: Ms;
  source?: 'daily_records' | 'chat_memory';
  sourceHash?: string; // decimal, may be negative
  dataDate?: Day;
  areas?: DataArea[]; // what it was written from; absent: it may be all
  profileHash?: string; // of the text that `areas` is about, as `sourceHash`
  lastAttemptDate?: Day;
  lastAttemptAt?: Ms;
}
export interface AiEmotionLogEntry {
  ts: Ms;
  signal: 'distress' | 'wronged' | 'angry' | 'anxious' | 'sad' | 'tired';
  date: Day;
}
export interface AiCustomPersona {
  instructions: string; // those of `history`, joined by an empty line
  history: { ts: Iso; instruction: string; everywhere?: true }[]; // oldest first; everywhere: whichever persona speaks
}
