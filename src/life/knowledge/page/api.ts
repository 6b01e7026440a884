import type { KnowledgeCard, Ms } from '../../../shell/store/shared/records';

export type DistillRunResult =
  | { ok: true; card: { title: string } }
  | { ok: true; video: true }
  | { ok: true; pending: true; error: string }
  | { ok: false; error: string }; // video, pending: a card to be filled later was stored

declare module '../../../shell/modules/page/modules' {
  interface Modules {
    bootKnowledge(): void;
    KnowledgeModule: {
      loadCards(): KnowledgeCard[]; // copies
      bumpNewBadge(): void; // after each stored card
    };
    KnowledgeDistill: {
      detectUrl(text: string): string; // "" without a link
      isVideoUrl(url: string): boolean;
      runFromUrl(url: string): Promise<DistillRunResult>;
    };
    KnowledgeAttach: { openPicker(target: 'chat' | 'agent' | 'quiz', options?: { preselect?: string }): void };
    KnowledgeQuiz: { inviteInfo(cards: KnowledgeCard[], now?: Ms): { count: number; ids: string[] } };
    KnowledgeFeynman: { onAssistantReply(text: string): void }; // after every stored reply of the ordinary chat
  }
}
