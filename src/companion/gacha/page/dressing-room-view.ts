/*
 * Draws the dressing room as lit-html templates from one RoomState and reports what the user does
 * through RoomActions; it keeps no state of its own. The stage stands beside the recipe, the part
 * tiles and the controls of the selected part, with the footer below. Events go to the actions,
 * whose owner updates the state and renders again with fresh handlers. A gesture of many small
 * moves, such as a slider's, goes through edit and ends with settle, while a single press goes
 * through change, so undo takes back either as one step.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import type { DirectiveResult } from 'lit-html/directive.js';
import { ownValue } from '../../../base/data/shared/objects';
import type { EmotionId } from '../../engine/page/api';
import { ACCESSORIES, BODIES } from '../../engine/shared/parts';
import { normalize } from '../../engine/shared/portrait';
import { colorName } from '../shared/draw';
import {
  LIMITS,
  type Part,
  type PartField,
  type PlacedLook,
  type PlaceKey,
  placeOf,
  storedLook,
  withoutPlaces,
  withPlace,
} from '../shared/placement';
import { partDrawing } from './drawing';
import { drag, grab, nudge, release } from './placing';

export interface RoomState {
  look: PlacedLook;
  /**
   * Only enables the footer's undo button; the history itself stays with the owner of the state.
   */
  canUndo: boolean;
  canRedo: boolean;
  /** Whose sliders are shown. */
  selected: PartField;
  /** On offer beside none at all. */
  accessories: readonly string[];
  emotion: EmotionId;
  /** The companion that the user had before, or has just left for that one. */
  other?: PlacedLook;
}

/**
 * The templates destructure these methods and pass them bare as event handlers, so an
 * implementation can't rely on `this`, and some get the event as an argument that they don't
 * declare.
 */
export interface RoomActions {
  select(field: PartField): void;
  /** Part of one step, until `settle`. */
  edit(look: PlacedLook): void;
  /**
   * Closes the step that the edits since the last settle belong to.
   */
  settle(): void;
  /** A step of its own. */
  change(look: PlacedLook): void;
  undo(): void;
  redo(): void;
  show(emotion: EmotionId): void;
  play(antic: string): void;
  save(): void;
}

const EMOTIONS: [EmotionId, string][] = [
  ['02', '待机'],
  ['10', '开心'],
  ['21', '生气'],
  ['12', '失落'],
  ['98', '星星眼'],
];
/**
 * These buttons have no pressed state, unlike the emotions: an antic is played once, while the
 * chosen emotion stays in the state.
 */
const ANTICS: [string, string][] = [
  ['greet', '打招呼'],
  ['laugh', '大笑'],
  ['pat', '摸摸头'],
];

interface Row {
  field: PartField;
  label: string;
  sliders: [PlaceKey, string][];
  /** While the look has no such part. */
  lacking: string;
}
/**
 * Every PartField needs a row, as placement looks up the selected one without a fallback. The
 * order here is also the order of the tiles.
 */
const ROWS: Row[] = [
  {
    field: 'face',
    label: '眼睛组',
    sliders: [
      ['gap', '眼距'],
      ['offsetY', '高低'],
      ['scale', '大小'],
    ],
    lacking: '（随动物脸谱，抽到专属脸后可调）',
  },
  {
    field: 'mouth',
    label: '嘴',
    sliders: [
      ['offsetX', '左右'],
      ['offsetY', '高低'],
      ['scale', '大小'],
    ],
    lacking: '（跟随情绪自动切换）',
  },
  {
    field: 'accessory',
    label: '装饰',
    sliders: [
      ['offsetX', '左右'],
      ['offsetY', '高低'],
      ['scale', '大小'],
      ['rotate', '旋转'],
    ],
    lacking: '（无装饰）',
  },
];

/**
 * The preview div is empty and has no binding for its content, so lit-html leaves alone the live
 * character that the dialog code puts into it, and the character outlives each redraw. Release of
 * the pointer, its cancellation and keyup each end a gesture; without the cancel handler, a drag
 * that the browser breaks off would stay open.
 */
function stage(state: RoomState, actions: RoomActions): TemplateResult {
  const { emotion } = state;
  return html`<div class="pet-room-stage">
    <div
      id="pet-appearance-preview"
      tabindex="0"
      role="group"
      aria-label="Lorwen的形象：拖动五官摆位置，方向键微调选中的零件"
      @pointerdown=${(event: PointerEvent) => grab(event, state, actions)}
      @pointermove=${(event: PointerEvent) => drag(event, state, actions)}
      @pointerup=${() => release(actions)}
      @pointercancel=${() => release(actions)}
      @keydown=${(event: KeyboardEvent) => nudge(event, state, actions)}
      @keyup=${actions.settle}
    ></div>
    <p class="hint">直接拖动五官，或调右侧滑条摆位置 · 表情动作随时试穿</p>
    <div class="pet-room-chips" role="group" aria-label="表情预览">
      ${EMOTIONS.map(
        ([id, label]) =>
          html`<button
            class="chip ${id === emotion ? 'active' : ''}"
            type="button"
            aria-pressed=${id === emotion}
            @click=${() => actions.show(id)}
          >
            ${label}
          </button>`,
      )}
    </div>
    <div class="pet-room-chips" role="group" aria-label="动作试穿">
      ${ANTICS.map(([id, label]) => html`<button class="chip" type="button" data-quick @click=${() => actions.play(id)}>${label}</button>`)}
    </div>
  </div>`;
}

function recipe({ look, other }: RoomState, { change }: RoomActions): TemplateResult {
  const { name, alias } = BODIES[look.body];
  // With an empty color name the separator goes too, and the line ends after the alias.
  const color = colorName(look.bodyColor);
  return html`<section class="pet-room-recipe">
    <span class="pet-room-picture">${partDrawing('color', look.bodyColor)}</span>
    <div>
      <h3 class="card-title">零件与颜色</h3>
      <p>${name}·${alias}${color && ` · ${color}`}</p>
      <p class="hint">由命运扭蛋决定，这里只能摆位置（想换一只，去抽蛋吧）</p>
    </div>
    ${other ? html`<button class="btn btn-sm" type="button" @click=${() => change(other)}>换回上一只</button>` : nothing}
  </section>`;
}

function tile(picture: DirectiveResult, label: string, active: boolean, press: () => void): TemplateResult {
  return html`<button class="pet-room-tile ${active ? 'active' : ''}" type="button" aria-pressed=${active} @click=${press}>
    <span class="pet-room-picture">${picture}</span>${label}
  </button>`;
}

/**
 * Draws one range input for one place of the selected part. Input events edit the look while the
 * thumb moves, and the change event at the end settles them into one undo step. The part must be
 * the one in state.selected, because the edit is written to that field.
 */
function slider(state: RoomState, actions: RoomActions, part: Part, key: PlaceKey, label: string): TemplateResult {
  const { min, max, step } = LIMITS[key];
  const value = placeOf(part, key);
  // Read as a number, since the plain value of an input is a string.
  const onInput = ({ target }: Event): void =>
    actions.edit(withPlace(state.look, state.selected, { [key]: (target as HTMLInputElement).valueAsNumber }));
  // min, max and step come before .value because lit-html sets them in this order, and a range
  // input forces its value into the limits it has at that moment. The value is set as a property,
  // since the attribute no longer moves a thumb that the user has touched, for example on undo.
  // The fill is the share of the range: with limits of 0 and 10, a value of 4 fills 40%. A scale
  // of 1.25 is printed as 125%.
  return html`<label class="pet-room-slider">
    ${label}
    <input
      type="range"
      min=${min}
      max=${max}
      step=${step}
      .value=${String(value)}
      style="--fill: ${((value - min) / (max - min)) * 100}%"
      @input=${onInput}
      @change=${actions.settle}
    />
    <output class="count">${key === 'scale' ? `${Math.round(value * 100)}%` : value}</output>
  </label>`;
}

/**
 * A press puts in a new accessory object with nothing but its id, so the offsets, size and
 * rotation of the one before are not carried over. An id that yields no name is labelled by the id
 * itself.
 */
function accessoryChoice({ look, accessories }: RoomState, { change }: RoomActions): TemplateResult {
  const worn = look.accessory?.id;
  return html`<div class="pet-room-tiles" role="group" aria-label="选一件装饰">
    ${tile(partDrawing('acc', 'none'), '无装饰', !worn, () => change({ ...look, accessory: null }))}
    ${accessories.map((id) =>
      tile(partDrawing('acc', id), ownValue(ACCESSORIES, id)?.name ?? id, worn === id, () =>
        change({ ...look, accessory: { id } }),
      ),
    )}
  </div>`;
}

/**
 * The accessory tiles come whether or not one is worn, or there would be no way to put one on
 * again. Sliders and their reset need a part in the look; without one the row's `lacking` text
 * stands in their place. This reset clears the places of the selected part alone, while the one in
 * the footer names no field.
 */
function placement(state: RoomState, actions: RoomActions): TemplateResult {
  const { look, selected } = state;
  const { label, sliders, lacking } = ROWS.find(({ field }) => field === selected)!;
  const part = look[selected];
  return html`<section class="pet-room-placement" aria-label=${label}>
    ${selected === 'accessory' ? accessoryChoice(state, actions) : nothing}
    ${
      part
        ? html`${sliders.map(([key, name]) => slider(state, actions, part, key, name))}
            <button class="btn btn-sm btn-quiet" type="button" @click=${() => actions.change(withoutPlaces(look, [selected]))}>归位</button>`
        : html`<p class="hint">${lacking}</p>`
    }
  </section>`;
}

function footer({ look, canUndo, canRedo }: RoomState, actions: RoomActions): TemplateResult {
  // data-quick marks the button for code elsewhere; here the label serves as both title and
  // accessible name, since the icon has no text.
  const icon = (name: string, label: string, can: boolean, press: () => void): TemplateResult =>
    html`<button class="icon-btn" type="button" data-quick title=${label} aria-label=${label} ?disabled=${!can} @click=${press}>
      <svg class="icon"><use href=${name}></use></svg>
    </button>`;
  return html`<div class="modal-actions pet-room-actions">
    ${icon('#i-undo-2', '撤销', canUndo, actions.undo)} ${icon('#i-redo-2', '重做', canRedo, actions.redo)}
    <button class="btn btn-quiet" type="button" @click=${() => actions.change(withoutPlaces(look))}>全部重置</button>
    <button class="btn" type="button" data-close>取消</button>
    <button class="btn btn-primary" type="button" @click=${actions.save}>保存形象</button>
  </div>`;
}

export function roomTemplate(state: RoomState, actions: RoomActions): TemplateResult {
  const { look, selected } = state;
  // The tile pictures are taken from the normalized look, but placement works on the look itself,
  // so a tile can show a picture for a part that has no sliders yet.
  const { face, mouth, accessory } = normalize(storedLook(look));
  const pictures = {
    face: partDrawing('face', face),
    mouth: partDrawing('mouth', mouth),
    accessory: partDrawing('acc', accessory),
  };
  return html`<div class="pet-room">
      ${stage(state, actions)}
      <div class="pet-room-parts">
        ${recipe(state, actions)}
        <div class="pet-room-tiles">
          ${ROWS.map(({ field, label }) =>
            tile(pictures[field], label, field === selected, () => actions.select(field)),
          )}
        </div>
        ${placement(state, actions)}
      </div>
    </div>
    ${footer(state, actions)}`;
}
