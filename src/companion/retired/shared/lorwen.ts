/*
 * Defines one character purely as data: shape, colours, face layout and a few emotion overrides.
 * The variants replace only the body, so all forms share the palette, eyes and features.
 */
import type { CharacterDef } from './characters';

/**
 * The body radius is a factor of the head's 104 units, so 0.94 gives 97.76, and the forms grow
 * from 0.9 to 1.02. Under `emotions` the keys are record ids: 10 and 30 turn into strings by
 * themselves, while "02" needs its quotes to keep the zero. Each entry there changes only how long
 * an eye shape stays.
 */
export const LORWEN_DEF: CharacterDef = {
  id: 'lorwen',
  name: 'Lorwen',
  en: { name: 'Lorwen', desc: 'A warm summer companion' },
  industry: 'general',
  desc: '一颗暖暖夏日色的小圆团子，陪你聊天、打卡，一起慢慢长大。',
  body: { type: 'puff', r: 0.94, waves: [] },
  variants: {
    sprout: { name: '萌芽', en: 'Sprout', body: { type: 'puff', r: 0.9, waves: [] } },
    growth: { name: '成长', en: 'Growth', body: { type: 'puff', r: 0.94, waves: [{ amp: 0.035, k: 3, phase: 0 }] } },
    bloom: { name: '绽放', en: 'Bloom', body: { type: 'puff', r: 0.98, waves: [{ amp: 0.06, k: 5, phase: 0.3 }] } },
    glow: {
      name: '辉映',
      en: 'Glow',
      body: {
        type: 'puff',
        r: 1.02,
        waves: [
          { amp: 0.05, k: 6, phase: 0 },
          { amp: 0.02, k: 2, phase: 1 },
        ],
      },
    },
  },
  face: { x: 0, y: 4, sx: 1, sy: 1, eye: 1 },
  palette: {
    body: '#FFF5E9',
    eye: '#4A3525',
    eyeHighlight: '#FFFFFF',
    blush: '#F2A9A0',
    mouth: '#4A3525',
    zzz: '#C9A89A',
    gloss: 0.06,
    states: {
      base: '#FFF5E9',
      dim: '#F5E6D3',
      soft: '#FFF8F0',
      blush: '#FFE8E3',
      angry: '#E58B7A',
      alert: '#E07066',
      off: '#E9D9C8',
    },
  },
  eyeStyle: { dx: 30, cy: 94, w: 34, h: 60, taper: 0.32, tilt: 0, bend: 0, highlight: null, pupil: null },
  features: { mouth: { w: 20, dy: 42 }, blush: { dx: 44, dy: 26, rx: 10, ry: 6, max: 0 } },
  fxSkin: 'cloudpuff',
  emotions: {
    '02': { poolMs: [11000, 18000] },
    10: { poolMs: [6000, 10000] },
    30: { poolMs: [4000, 7000] },
  },
};
