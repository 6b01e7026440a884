/*
 * Runs the character and emotion registries together with the colour, pose and animator helpers
 * they rely on. Each test starts with empty registries and registers what it needs, so the order
 * of registration inside a test matters. Many cases use inherited names such as "constructor" to
 * show that lookups see own properties only.
 */
import { beforeEach, expect, test } from 'vitest';
import { applyAnim } from './animators';
import { type CharacterDef, Characters } from './characters';
import { lerpColor, shade } from './colors';
import type { EmotionRecord } from './emotion-records';
import { EMOTION_GROUPS, EMOTION_SEED } from './emotion-seed';
import { Emotions, normalizeFor } from './emotions';
import { LORWEN_DEF } from './lorwen';
import { defaultPose, lerpPose } from './pose';

/**
 * The least a character needs here; it names no eye colour and no states, which brings out the
 * defaults.
 */
const PLAIN: CharacterDef = { id: 'plain', body: { type: 'puff' }, palette: { body: '#ABCDEF' } };
const OWN: EmotionRecord = { id: '50', name: '自己的', group: 'custom' };

let characters: Characters;
let emotions: Emotions;

// Order and version counts carry over within a registry, so each test gets fresh ones.
beforeEach(() => {
  characters = new Characters();
  emotions = new Emotions(EMOTION_GROUPS);
});

test.each([
  [
    { ...PLAIN, id: '  ' },
    { ok: false, errors: ['角色缺少合法 id'] },
  ],
  [
    { ...PLAIN, body: {} },
    { ok: false, id: 'plain', errors: ['角色缺少 body.type（身体生成器）'] },
  ],
  [
    { ...PLAIN, variants: { odd: { body: { type: 'blob' } } } },
    { ok: false, id: 'plain', errors: ['[FeelPals] 未知身体生成器：blob'] },
  ],
])('a character that cannot be drawn is refused whole: %#', (def, result) => {
  // The cast lets incomplete definitions through the type check.
  expect(characters.register(def as CharacterDef)).toEqual(result);
  expect(characters.list()).toEqual([]);
});

test('Lorwen has four forms that differ in the body alone, and stays the first when replaced', () => {
  characters.register(LORWEN_DEF);
  characters.register(PLAIN);
  // A copy under the same id replaces the first entry, yet Lorwen stays ahead of the plain
  // character.
  characters.register({ ...LORWEN_DEF });
  expect(characters.defaultId()).toBe('lorwen');
  expect(characters.variants('lorwen').map(({ id, name, en }) => `${id} ${name} ${en}`)).toEqual([
    'sprout 萌芽 Sprout',
    'growth 成长 Growth',
    'bloom 绽放 Bloom',
    'glow 辉映 Glow',
  ]);
  const [base, glow] = [characters.get('lorwen')!, characters.get('lorwen', 'glow')!];
  // Putting the variant's own ring into the expected value leaves `variant` as the only other
  // difference allowed.
  expect(glow).toEqual({ ...base, variant: 'glow', bodyRing: glow.bodyRing });
  expect(glow.bodyRing).not.toEqual(base.bodyRing);
  // An unknown variant yields the very same object as the base form, not merely an equal one.
  expect(characters.get('lorwen', 'constructor')).toBe(base);
});

test('every emotion of the seed is valid, and an export brings the same list back', () => {
  for (const record of EMOTION_SEED) expect(emotions.register(record)).toEqual({ ok: true, id: record.id });
  // The last group is empty, and 8 + 12 + 12 makes the 32 records that the import below must add.
  expect(EMOTION_GROUPS.map(({ key }) => emotions.list(key).length)).toEqual([8, 12, 12, 0]);
  const other = new Emotions(EMOTION_GROUPS);
  expect(other.importConfig(emotions.exportConfig())).toEqual({ ok: true, added: 32, errors: [] });
  expect(other.list()).toEqual(emotions.list());
});

test('faults of an emotion are all named, and keep no other emotion out', () => {
  // One fault per checked field, besides a valid id that the message can begin with.
  const odd = { id: 'odd', group: 'other', pool: ['calm', 3], anims: [{ type: 'toString' }], sequence: {} };
  // The two good records surround the bad one, which shows that a failure doesn't end the import.
  // The null has no id and is reported as "?".
  const { ok, added, errors } = emotions.importConfig([OWN, odd, { ...OWN, id: '51' }, null]);
  expect({ ok, added }).toEqual({ ok: false, added: 2 });
  expect(errors).toEqual([
    '[odd] 缺少 name；group 不合法：other；pool[1] 必须是眼形槽位名字符串；' +
      'anims[0] 未知动画类型：toString；sequence.frames 必须是数组',
    '[?] 配置必须是对象',
  ]);
  expect(emotions.importConfig('{').errors[0]).toMatch(/^JSON 解析失败：/);
  emotions.register({ ...OWN, name: '新的' });
  // The replaced record keeps first place although it was registered last.
  expect(emotions.list().map(({ name }) => name)).toEqual(['新的', '自己的']);
  // Two imported records and one replacement make 3; refused records and unreadable JSON don't
  // count.
  expect(emotions.version()).toBe(3);
});

test('an emotion takes the shapes and colours that the character has', () => {
  characters.register(PLAIN);
  const plain = characters.get('plain')!;
  // Zeros and null are real settings here and must not give way to defaults, whereas the inherited
  // slot names must.
  const def = normalizeFor(
    {
      ...OWN,
      transition: 0,
      openness: 0,
      blinkMs: null,
      pool: ['constructor'],
      mouth: 'toString',
      body: { color: '@constructor', y: 3 },
      sequence: { frames: [{ at: 9, body: { x: 1 } }, { body: { x: 2 } }, { at: 0, body: { x: 3 } }] },
    },
    plain,
  );
  expect(def).toMatchObject({ transition: 0, openness: 0, blinkMs: null, pool: ['calm'], mouth: 'flat' });
  // The unknown state falls back to the body colour, and the eye colour is the default for a
  // palette without one.
  expect([def.base.body.color, def.base.left.color]).toEqual(['#ABCDEF', '#233038']);
  // The frame without a time counts as 0 and stays ahead of the explicit 0, because it was written
  // first. Each frame takes y 3 from the base pose.
  expect(def.sequence!.frames.map(({ at, pose: { body } }) => [at, body.x, body.y])).toEqual([
    [0, 2, 3],
    [0, 3, 3],
    [9, 1, 3],
  ]);
  characters.register(LORWEN_DEF);
  const thinking = EMOTION_SEED.find(({ id }) => id === '30')!;
  // The plain character gets the shared range; Lorwen's own one replaces it whole.
  expect(normalizeFor(thinking, plain).poolMs).toEqual([2000, 3600]);
  expect(normalizeFor(thinking, characters.get('lorwen')!).poolMs).toEqual([4000, 7000]);
});

// The times are picked where the value is easy to state: for the blink, 1200 is 200 ms past the
// interval, half of its `dur`.
test.each([
  [{ type: 'sine', amp: 2 }, 500, 2],
  [{ type: 'pulse', amp: 2 }, 500, 2],
  [{ type: 'scan', amp: 2 }, 400, 2],
  [{ type: 'blink', interval: 1000, dur: 400 }, 1200, -1],
  [{ type: 'jitter', amp: 2, decay: 100 }, 100, 0],
])('the animator %o adds at %i ms', (animator, t, value) => {
  const pose = defaultPose();
  applyAnim(pose, { target: 'eyes', prop: 'scale', ...animator }, t, 0);
  // The face has no plain scale field, so the same animator must leave it untouched.
  applyAnim(pose, { target: 'face', prop: 'scale', ...animator }, t, 0);
  // One axis is checked on each eye, which covers both eyes and both axes.
  expect(pose.left.scaleX).toBeCloseTo(1 + value);
  expect(pose.right.scaleY).toBeCloseTo(1 + value);
  expect(pose.face).toEqual(defaultPose().face);
});

test('colours blend by channel, and a pose takes its fields from the one it goes to', () => {
  // Half of 255 is 127.5, rounded up to 128, hex 80.
  expect(lerpColor('#fff', '#000000', 0.5)).toBe('#808080');
  // Equal colours come back as written, without being widened or lowercased.
  expect(lerpColor('#ABC', '#ABC', 0.5)).toBe('#ABC');
  // For "#abc" the red channel is 170 + 85 * 0.5 = 212.5, rounded to 213, hex d5.
  expect([shade('#FFF5E9', -0.6), shade('#abc', 0.5)]).toEqual(['#66625d', '#d5dde6']);
  const [from, to] = [defaultPose(), defaultPose()];
  // Set on the start pose alone, so it must be missing from the blend.
  from.body.yaw = 2;
  to.body.x = 10;
  // A quarter of the way from 0 to 10.
  expect(lerpPose(from, to, 0.25).body).toMatchObject({ x: 2.5 });
  expect(lerpPose(from, to, 0.25).body).not.toHaveProperty('yaw');
});
