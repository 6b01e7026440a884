/*
 * Keeps the registered emotion records and prepares them for a character. A record enters through
 * register, directly or from importConfig, and is stored only if validation finds no fault.
 * normalizeFor doesn't touch that store: it takes a record and a character, lays the character's
 * own values over the record, fills in defaults, and replaces colour tokens and slots that the
 * character lacks. Sequence frames are built last, because each starts from the finished base
 * pose.
 */
import { errorMessage, isRecord, ownValue } from '../../../base/data/shared/objects';
import { trimmed } from '../../../base/data/shared/text';
import { type Animator, isAnimType } from './animators';
import type { ResolvedCharacter, Result } from './characters';
import type { EmotionGroup, EmotionRecord, Keyframe, Range, Settle } from './emotion-records';
import { applySpec, clonePose, defaultPose, type Pose, type PoseSpec } from './pose';

export interface Sequence {
  /** By rising time. */
  frames: { at: number; pose: Pose }[];
  settle: Settle;
}

/** An emotion prepared for one character. */
export interface EmotionDef {
  id: string;
  name: string;
  group: string;
  desc: string;
  en: EmotionRecord['en'];
  gaze: boolean;
  transition: number;
  /**
   * Not empty: "calm" takes over when the character has none of the slots.
   */
  pool: string[];
  poolMs: Range;
  poolSpeed: number;
  blinkMs: Range | null;
  openness: number;
  antics: boolean;
  mouth: string;
  base: Pose;
  anims: Animator[];
  sequence: Sequence | null;
  /**
   * The stored record itself if the character overrides nothing, so treat it as read-only.
   */
  raw: EmotionRecord;
}

/**
 * An absent list has no faults, and one that is no array gives the single `problem`. Otherwise
 * `check` returns a text for each bad item and false for a good one.
 */
function listErrors(list: unknown, problem: string, check: (item: unknown, at: number) => string | false): string[] {
  if (list == null) return [];
  return Array.isArray(list) ? list.map(check).filter((error) => error !== false) : [problem];
}

/**
 * Gathers all faults instead of stopping at the first, except for a value that is no object, which
 * has no fields to check. Slot names need only be strings here, since whether they exist depends
 * on the character.
 */
function validate(record: unknown, groups: readonly EmotionGroup[]): string[] {
  if (!isRecord(record)) return ['配置必须是对象'];
  const { id, name, group, pool, mouth, anims, sequence } = record;
  return [
    ...(trimmed(id) ? [] : ['缺少合法的字符串 id']),
    ...(trimmed(name) ? [] : ['缺少 name']),
    ...(groups.some(({ key }) => key === group) ? [] : [`group 不合法：${group}`]),
    ...listErrors(
      pool,
      'pool 必须是眼形槽位名数组',
      (slot, i) => typeof slot !== 'string' && `pool[${i}] 必须是眼形槽位名字符串`,
    ),
    ...(mouth == null || typeof mouth === 'string' ? [] : ['mouth 必须是嘴形槽位名字符串']),
    ...listErrors(anims, 'anims 必须是数组', (animator, i) => {
      // Reading the type from objects alone keeps a null item from throwing.
      const type = isRecord(animator) ? animator.type : undefined;
      return !isAnimType(type) && `anims[${i}] 未知动画类型：${type}`;
    }),
    ...(sequence == null || (isRecord(sequence) && Array.isArray(sequence.frames))
      ? []
      : ['sequence.frames 必须是数组']),
  ];
}

/** A character's own values over the shared ones: poses field by field, everything else whole. */
function mergeRaw(record: EmotionRecord, override: Partial<EmotionRecord> | undefined): EmotionRecord {
  // The eye sides merge separately, and applySpec later lays a single side over `both`. If the
  // record has left.y 2 and the override both.y 5, the left eye stays at 2 and the right one gets
  // 5.
  if (!override) return record;
  const eyes = (side: 'both' | 'left' | 'right') => ({ ...record.eyes?.[side], ...override.eyes?.[side] });
  return {
    ...record,
    ...override,
    body: { ...record.body, ...override.body },
    face: { ...record.face, ...override.face },
    eyes: { both: eyes('both'), left: eyes('left'), right: eyes('right') },
  };
}

function resolveColor(value: string, { palette }: ResolvedCharacter): string {
  if (typeof value !== 'string' || !value.startsWith('@')) return value;
  return value === '@eye' ? palette.eye : ownValue(palette.states, value.slice(1)) || palette.body;
}

function posed(start: Pose, spec: PoseSpec, character: ResolvedCharacter): Pose {
  const pose = clonePose(start);
  applySpec(pose, spec);
  for (const part of [pose.body, pose.left, pose.right]) part.color = resolveColor(part.color, character);
  return pose;
}

/**
 * Entries that aren't objects are dropped, and with none left there is no sequence. A frame
 * without a time counts as 0, and the stable sort keeps frames of equal time in their written
 * order.
 */
function readSequence(record: EmotionRecord, base: Pose, character: ResolvedCharacter): Sequence | null {
  const frames = (record.sequence?.frames ?? []).filter((frame): frame is Keyframe => isRecord(frame));
  if (frames.length === 0) return null;
  return {
    frames: frames
      .map((frame) => ({ at: frame.at ?? 0, pose: posed(base, frame, character) }))
      .sort((a, b) => a.at - b.at),
    settle: record.sequence?.settle ?? 'base',
  };
}

const readRange = (range: unknown, otherwise: Range): Range => (Array.isArray(range) ? (range as never) : otherwise);

/**
 * A transition or openness of 0 is kept, while a poolSpeed of 0 becomes 6. For blinkMs, null stays
 * null and only an absent or unusable value gets the default range.
 */
export function normalizeFor(record: EmotionRecord, character: ResolvedCharacter): EmotionDef {
  const raw = mergeRaw(record, ownValue(character.emotions ?? {}, record.id));
  const base = posed(defaultPose(), raw, character);
  const pool = (raw.pool ?? ['calm', 'calm2']).filter((slot) => ownValue(character.eyeFamily, slot));
  return {
    id: raw.id,
    name: raw.name,
    group: raw.group,
    desc: raw.desc ?? '',
    en: raw.en,
    gaze: raw.gaze !== false,
    transition: raw.transition ?? 500,
    pool: pool.length > 0 ? pool : ['calm'],
    poolMs: readRange(raw.poolMs, [9000, 16000]),
    poolSpeed: raw.poolSpeed || 6,
    blinkMs: raw.blinkMs === null ? null : readRange(raw.blinkMs, [6000, 14000]),
    openness: raw.openness ?? 1,
    antics: raw.antics === true,
    mouth: raw.mouth && ownValue(character.mouthShapes, raw.mouth) ? raw.mouth : 'flat',
    base,
    anims: (raw.anims ?? []).map((animator) => ({ ...animator })),
    sequence: readSequence(raw, base, character),
    raw,
  };
}

/** The emotions by id, in the order of their first registration; all characters share them. */
export class Emotions {
  /**
   * Setting an id again replaces the record but keeps its place in the Map.
   */
  private readonly records = new Map<string, EmotionRecord>();
  private changes = 0;

  constructor(private readonly groupList: readonly EmotionGroup[]) {}

  register(record: EmotionRecord): Result {
    const errors = validate(record, this.groupList);
    // The record may be null at run time, as importConfig passes on whatever it was given.
    if (errors.length > 0) return { ok: false, id: record?.id, errors };
    this.records.set(record.id, record);
    this.changes++;
    return { ok: true, id: record.id };
  }

  getRaw(id: string): EmotionRecord | undefined {
    return this.records.get(id);
  }

  /**
   * The array is new, but its records are the stored ones.
   */
  list(group?: string): EmotionRecord[] {
    return [...this.records.values()].filter((record) => !group || record.group === group);
  }

  groups(): Required<EmotionGroup>[] {
    return this.groupList.map(({ key, name, en = name }) => ({ key, name, en }));
  }

  /** Grows with every registration. */
  version(): number {
    return this.changes;
  }

  exportConfig(): string {
    return JSON.stringify(this.list(), null, 2);
  }

  /** Takes JSON text or its value, one record or a list. Those that fail keep none of the others out. */
  importConfig(json: unknown): { ok: boolean; added: number; errors: string[] } {
    let value = json;
    try {
      if (typeof json === 'string') value = JSON.parse(json);
    } catch (error) {
      return { ok: false, added: 0, errors: [`JSON 解析失败：${errorMessage(error)}`] };
    }
    // Registered one by one: of two valid records with the same id both count as added, and the
    // later one stays.
    const results = (Array.isArray(value) ? value : [value]).map((record) => this.register(record));
    const failed = results.filter(({ ok }) => !ok);
    return {
      ok: failed.length === 0,
      added: results.length - failed.length,
      errors: failed.map(({ id, errors = [] }) => `[${id ?? '?'}] ${errors.join('；')}`),
    };
  }
}
