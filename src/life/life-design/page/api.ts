import type { Day } from '../../../shell/store/shared/records';

declare module '../../../shell/modules/page/modules' {
  interface Modules {
    // with the reflection guide, the weekly report and the diary draft texts; the send path asks the guide first, then the design mode
    _dailyReflectionState: { active: boolean }; // replaced at each start: read it when needed
    handleReflectionAnswer(answer: string): void; // the chat has stored and drawn the message
    startDailyReflection(): void;
    LifeDesign: { isActive(): boolean };
    handleLifeDesignInput(text: string): Promise<void>; // stores and draws the message itself
    generateWeeklyReport(): Promise<void>;
    DiaryDraft: {
      stripDailyHeader(content: unknown): string;
      hasUsableSummary(content: unknown): boolean;
      buildDiaryPrompt(day: {
        dateStr: Day;
        summary: string;
        userName?: string;
      }): { role: 'system' | 'user'; content: string }[];
      cleanDraftText(raw: unknown): string;
    };
  }
}
