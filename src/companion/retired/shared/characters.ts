/*
 * Keeps character definitions by id and turns each into the complete form used for drawing, with
 * defaults filled in and outlines built. `register` resolves a definition with all its variants
 * before storing it, so errors in building surface there and not in a later `get`. The results are
 * cached per definition object, and `get` and `list` read from that cache. A variant is a copy of
 * the base form with its own name and, where given, its own body.
 */
import { errorMessage, ownValue } from '../../../base/data/shared/objects';
import { trimmed } from '../../../base/data/shared/text';
import type { EmotionRecord } from './emotion-records';
import {
  type BodyShape,
  buildBody,
  buildCustomEyePair,
  buildCustomMouth,
  buildEyeFamily,
  buildMouth,
  type EyeLayout,
  type Lens,
  mouthSlots,
  type Pair,
  type Ring,
} from './geometry';
import type { Features, Highlight, Pupil } from './looks';

export interface Result {
  ok: boolean;
  id?: string;
  errors?: string[];
}

interface Named {
  name?: string;
  en?: string;
}

/** Where the face sits on the body: offset, spread, and the size of eyes, brows and mouth. */
export interface Face {
  x: number;
  y: number;
  sx: number;
  sy: number;
  eye: number;
}

export interface Palette {
  body: string;
  eye: string;
  eyeHighlight: string;
  states: Record<string, string>;
  blush?: string;
  mouth?: string;
  zzz?: string;
  gloss?: number;
  /** The particles' colours, in the place of the skin's. */
  fx?: readonly string[];
}

interface EyeStyle extends EyeLayout {
  highlight?: Highlight | readonly Highlight[] | null;
  pupil?: Pupil | null;
}

export interface CharacterDef {
  id: string;
  name?: string;
  en?: { name: string; desc: string };
  industry?: string;
  desc?: string;
  body: BodyShape;
  variants?: Record<string, Named & { body?: BodyShape }>;
  face?: Partial<Face>;
  palette: Partial<Palette> & { body: string };
  eyeStyle?: Partial<EyeStyle>;
  eyeShapes?: Record<string, Partial<Lens>>;
  mouthShapes?: Record<string, Partial<Lens>>;
  features?: Features;
  fxSkin?: string;
  emotions?: Record<string, Partial<EmotionRecord>>;
}

/** A character as it is drawn. */
export interface ResolvedCharacter {
  id: string;
  name: string | undefined;
  en: CharacterDef['en'];
  industry: string;
  desc: string;
  bodyRing: Ring;
  face: Face;
  palette: Palette;
  eyeStyle: EyeStyle;
  eyeFamily: Record<string, Pair>;
  mouthShapes: Record<string, Ring>;
  defaultEyeRing: Pair;
  features: Features;
  fxSkin: string;
  emotions: CharacterDef['emotions'];
  raw: CharacterDef;
  variant?: string;
}

const STATE_KEYS = ['base', 'dim', 'soft', 'blush', 'angry', 'alert', 'off'];
const DEFAULT_FACE: Face = { x: 0, y: 0, sx: 1, sy: 1, eye: 1 };
const DEFAULT_EYES: EyeStyle = { dx: 30, cy: 96, w: 26, h: 34, taper: 0.5, tilt: 0, bend: 0 };
const MOUTH_WIDTH = 26;

/**
 * A missing table gives an empty object, so optional shape tables can be spread without a check.
 */
function mapValues<T, U>(table: Record<string, T> | undefined, change: (value: T) => U): Record<string, U> {
  return Object.fromEntries(Object.entries(table ?? {}).map(([name, value]) => [name, change(value)]));
}

function resolvePalette(palette: CharacterDef['palette']): Palette {
  // A copy, because the loop below fills in keys and would otherwise write into the caller's
  // definition.
  const states = { ...palette.states };
  // A state that is absent or an empty string takes the body colour, so each of the listed keys
  // has a usable value.
  for (const key of STATE_KEYS) states[key] ||= palette.body;
  // `states` must come after the spread, or the palette's own incomplete table would replace the
  // filled one.
  return { eye: '#233038', eyeHighlight: '#FFFFFF', ...palette, states };
}

function mouthWidth({ mouth }: Features): number {
  // A `mouth` that isn't an object, or has no width or a width of 0, falls back to 26.
  return (typeof mouth === 'object' && mouth.w) || MOUTH_WIDTH;
}

function resolveCharacter(def: CharacterDef): ResolvedCharacter {
  const eyeStyle = { ...DEFAULT_EYES, ...def.eyeStyle };
  // Custom shapes are spread last, so one with the name of a built shape replaces it. This holds
  // for `calm` too, which also serves as the default ring.
  const eyeFamily = {
    ...buildEyeFamily(eyeStyle),
    ...mapValues(def.eyeShapes, (shape) => buildCustomEyePair(shape, eyeStyle)),
  };
  const features = def.features ?? {};
  // The common width for the built mouths. A custom mouth shape with a `w` of its own overrides
  // it, because the shape is spread after it.
  const w = mouthWidth(features);
  return {
    id: def.id,
    name: def.name,
    en: def.en,
    industry: def.industry ?? 'general',
    desc: def.desc ?? '',
    bodyRing: buildBody(def.body),
    face: { ...DEFAULT_FACE, ...def.face },
    palette: resolvePalette(def.palette),
    eyeStyle,
    eyeFamily,
    mouthShapes: {
      ...Object.fromEntries(mouthSlots.map((slot) => [slot, buildMouth(slot, { w })])),
      ...mapValues(def.mouthShapes, (shape) => buildCustomMouth({ w, ...shape })),
    },
    defaultEyeRing: eyeFamily.calm!,
    features,
    fxSkin: def.fxSkin ?? 'cloudpuff',
    emotions: def.emotions,
    raw: def,
  };
}

/** The characters by id, in the order of their first registration. Each definition is resolved once. */
export class Characters {
  private readonly defs = new Map<string, CharacterDef>();
  /**
   * Keyed by the definition object, not its id: registering a new object under an old id resolves
   * afresh, and the entry for the old one can be collected. Changing a definition in place leaves
   * forms that are already resolved as they were. The inner key null stands for the base form, so
   * no variant name can collide with it.
   */
  private readonly resolved = new WeakMap<CharacterDef, Map<string | null, ResolvedCharacter>>();

  register(def: CharacterDef): Result {
    if (!trimmed(def?.id)) return { ok: false, errors: ['角色缺少合法 id'] };
    const { id } = def;
    if (!def.body?.type) return { ok: false, id, errors: ['角色缺少 body.type（身体生成器）'] };
    try {
      // The undefined entry resolves the base form, the keys after it each variant. The results
      // are dropped here, as the point is to fill the cache and to catch whatever the builders
      // throw.
      for (const variant of [undefined, ...Object.keys(def.variants ?? {})]) this.resolve(def, variant);
    } catch (error) {
      return { ok: false, id, errors: [errorMessage(error)] };
    }
    // Reached only when everything could be built, so a failed registration leaves an earlier
    // definition with this id in force. Replacing an id keeps its place in the order, and with it
    // the default.
    this.defs.set(id, def);
    return { ok: true, id };
  }

  /**
   * An id that is undefined or not registered gives undefined, while an unknown variant gives the
   * base form.
   */
  get(id: string | undefined, variant?: string): ResolvedCharacter | undefined {
    const def = id === undefined ? undefined : this.defs.get(id);
    return def && this.resolve(def, variant);
  }

  /**
   * An unknown id gives an empty list, and a variant without a name is listed under its key.
   */
  variants(id: string): { id: string; name: string; en: string | undefined }[] {
    const variants = Object.entries(this.defs.get(id)?.variants ?? {});
    return variants.map(([key, { name, en }]) => ({ id: key, name: name ?? key, en }));
  }

  list(): ResolvedCharacter[] {
    return [...this.defs.values()].map((def) => this.resolve(def));
  }

  defaultId(): string | undefined {
    // A `Map` iterates in insertion order, so this is the id registered first, or undefined while
    // there is none.
    return this.defs.keys().next().value;
  }

  private resolve(def: CharacterDef, variantId?: string): ResolvedCharacter {
    // `resolveCharacter` runs only when the definition has no entry yet. If it throws, nothing is
    // cached and the next call tries again.
    const forms = this.resolved.get(def) ?? new Map([[null, resolveCharacter(def)]]);
    this.resolved.set(def, forms);
    const base = forms.get(null)!;
    const variant = ownValue(def.variants ?? {}, variantId);
    if (!variant || variantId === undefined) return base;
    // The copy is shallow: face, palette, eyes and, without a body of its own, the ring are the
    // same objects as in the base form. Changing them through one form would change them in the
    // others.
    const form = forms.get(variantId) ?? {
      ...base,
      variant: variantId,
      bodyRing: variant.body ? buildBody(variant.body) : base.bodyRing,
    };
    forms.set(variantId, form);
    return form;
  }
}
