import type { MemoryEntry } from './chat';
import type { Day, Iso, Ms } from './common';
import type { wmProject } from './desk';
import type {
  BodyRecord,
  ChallengeDaySnapshot,
  ChallengeEvent,
  ChallengeInstance,
  CustomCategory,
  DiaryRecord,
  KnowledgeCard,
  MediaItem,
  PlanItem,
  ReflectionPoint,
  ReflectionRecord,
  StickyFolder,
  StickyNote,
  StudyGoal,
  TaskRecord,
  TransactionRecord,
  ZodiacSign,
} from './life';

export interface UserData {
  // every writer keeps the fields it does not know
  avatar?: string; // image data URL
  mbti?: string; // "" or one of the 16 types; the chat stores any text
  signature?: string; // at most 30 characters
  occupation?: string;
  avoidTopics?: string;
  birthday?: string; // "M-D" without leading zeros, or ""
  birthYear?: number; // 1900 to this year, 0 unknown
  chronotype?: '' | 'early' | 'night' | 'flexible';
  comfortStyle?: '' | 'reason' | 'listen' | 'cheer' | 'solve';
  city?: string; // place name without the suffix of its level
  cityProvince?: { city: string; province: string }; // of places that share their name; valid for that city alone
  zodiacSign?: ZodiacSign; // only when chosen by hand
  firstLaunchAt?: Iso; // written once
  bazi?: { birthDate: string; gender: 'male' | 'female' } | null;
}
export interface FormDraft {
  form: string;
  id: string; // of the record that was being changed; "" for a new one
  typed: Record<string, unknown>; // by the form's fields: only what was changed
  seen: Record<string, unknown>; // what the record held there when the change was begun
  savedAt: Ms;
}
export interface BgmSettings {
  autoPlay?: boolean; // default true
  volume?: number; // 0 to 1, default 0.5
  currentIndex?: number; // place in the music folder's list, default 0
}
export interface LearningRewardSettings {
  // shared: writers merge their fields into the whole
  sfxOn?: boolean; // default true
  sfxVolume?: number; // 0 to 1, default 0.3
  focusScape?: string; // track title, "" off
  restRain?: boolean; // default false
  autoRest?: boolean; // default true
  quizInviteOn?: boolean; // default true
}
export type TrashEntry = {
  // entries of any other type are kept
  id: string; // "trash_" ms "_" r6
  label: string;
  deletedAt: Ms;
} & (
  | { type: 'diary'; item: DiaryRecord }
  | { type: 'task'; item: TaskRecord; isCleared?: true } // with all finished ones: it stays done
  | { type: 'transaction'; item: TransactionRecord }
  | { type: 'stickynote'; item: StickyNote }
  | { type: 'stickyFolder'; item: StickyFolder & { noteIds: string[] } } // those that were in it
  | { type: 'goal'; item: StudyGoal }
  | { type: 'bodyStat'; item: BodyRecord }
  | { type: 'workmodeProject'; item: wmProject }
  | { type: 'reflection'; item: ReflectionRecord }
  | { type: 'mediaItem'; item: MediaItem }
  | { type: 'knowledgeCard'; item: KnowledgeCard }
  | { type: 'memory'; item: MemoryEntry }
  | { type: 'planItem'; item: PlanItem & { day: number } } // its place in the week, 0 for Monday
  | { type: 'category'; item: CustomCategory }
  | { type: 'reflectionPoint'; item: ReflectionPoint & { date: Day; id?: string } } // of which reflection
  | {
      type: 'challengeReset';
      item: {
        instanceId: string;
        instance: ChallengeInstance;
        progress: Record<Day, ChallengeDaySnapshot> | null;
        events: ChallengeEvent[];
      };
    }
);
export interface TrashClock {
  usedAt: Ms; // when the bin was looked through last
  keptUntil: Ms; // nothing expires before
}
/** What the backups remember of the data files. */
export interface BackupMemory {
  present: string[]; // keys that had a value at the last backup and were not removed since
  lost: Record<string, string[]>; // by key whose file was damaged or has vanished: the backups that are kept until it is restored
}
/** All data are about to be replaced; it goes once they are. */
export interface DataReplacement {
  name: '恢复' | '导入' | '清空';
  copy: string; // name of the backup that holds the data from before
}
export interface ExportPayload {
  // beside these: every exported key that has a value, in the order of `exported`
  _exportDate?: Iso; // export file, "lorwen-backup-" Day ".json"
  _backupDate?: Iso; // backup
  _version: string;
  _lastKey?: number; // `exported` number of the last key that it covers
}
