/*
 * Fills one set of characters and one set of emotions when the module loads, then publishes the
 * engine and its helpers as globals.
 */
import { Characters } from '../shared/characters';
import { shade } from '../shared/colors';
import { EMOTION_GROUPS, EMOTION_SEED } from '../shared/emotion-seed';
import { Emotions } from '../shared/emotions';
import * as geo from '../shared/geometry';
import { LORWEN_DEF } from '../shared/lorwen';
import { centroid, ringPath } from '../shared/outlines';
import { createBall } from './ball';
import { createFx } from './effects';
import { Engine, type EngineOptions } from './engine';
import { createFeatures } from './features';

/**
 * Shared by every engine that `create` makes, so a later registration reaches them all.
 */
const characters = new Characters();
const config = new Emotions(EMOTION_GROUPS);

/** The former character engine, whole. No page of the application loads it. */
const FeelPals = {
  version: '1.0.0',
  characters,
  config,
  create: (target: Element | string, options: EngineOptions = {}): Engine =>
    new Engine(target, options, characters, config),
  geo,
  createBall,
  createFeatures,
  createFx,
  util: { shade, ringPath, centroid },
};

for (const record of EMOTION_SEED) {
  const { ok, id, errors } = config.register(record);
  // A rejected record is only reported; the rest are still registered.
  if (!ok) console.warn('[FeelPals] 种子配置无效：', id, errors);
}
const { ok, errors } = characters.register(LORWEN_DEF);
if (!ok) console.warn('[LorwenCharacter] register failed:', errors);

export type FeelPalsModule = typeof FeelPals;

// Comes after both registrations, so code that finds the global can create a character at once.
Object.assign(globalThis, { FeelPals, EMOTION_GROUPS, EMOTION_SEED });
