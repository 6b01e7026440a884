import { modules } from '../../../shell/modules/page/modules';

/** A talk that another feature leads on the chat's page: what the user says there goes to it. */
export interface GuidedTalk {
  readonly name: string;
  readonly active: boolean;
  /** "chat": among the messages of the daily chat, and without a model. "apart": in the place of those. */
  readonly place: 'chat' | 'apart';
  hear(text: string): unknown;
  /** Why it can't hear anything now, "" when it can. One that is apart needs what the chat needs. */
  readonly refusal?: string;
  /** When the daily chat is cleared. */
  end?(): void;
}

/** The one that is under way. */
export const guidedTalk = (): GuidedTalk | undefined =>
  Object.values(modules.GuidedTalks ?? {}).find(({ active }) => active);

export const isGuidedIn = (place: GuidedTalk['place']): boolean => guidedTalk()?.place === place;
