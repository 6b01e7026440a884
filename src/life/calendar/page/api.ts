/*
 * Adds what the calendar offers to other pages to the types of the shared module registry; imports
 * and declarations alike are types only, so nothing here runs.
 */
import type { MOOD_QUOTES, randomQuote } from '../shared/quotes';
import type { celebrateCheckin, openMoodSelectModal } from './mood-picker';
import type { CalendarMood } from './moods';
import type { openTaskQuickModal } from './quick-task';

declare module '../../../shell/modules/page/modules' {
  interface Modules {
    CalendarMood: typeof CalendarMood & { quotes: typeof MOOD_QUOTES; randomQuote: typeof randomQuote };
    CalendarInstance: { openMoodSelectModal: typeof openMoodSelectModal; celebrateCheckin: typeof celebrateCheckin };
    openTaskQuickModal: typeof openTaskQuickModal;
  }
}
