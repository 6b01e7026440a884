import { keep } from '../../../shell/store/page/keep';
import { Store } from '../../../shell/store/page/store';
import type { BlueprintRecord, LifeDesignSession } from '../../../shell/store/shared/records';
import { createBlueprintRecord } from '../shared/chapters';
import { createSession, type Said, withChapter, withMessage, writtenChapters } from '../shared/session';

const MAX_BLUEPRINTS = 20;

export const storedSession = (): LifeDesignSession | null => Store.load('lifeDesignSession') ?? null;

/** The one that is underway, else a new one. */
export function openSession(): LifeDesignSession {
  const stored = storedSession();
  if (stored) return stored;
  const session = createSession();
  void keep({ lifeDesignSession: session });
  return session;
}

export const storedBlueprints = (): readonly BlueprintRecord[] => Store.load('lifeDesignBlueprints', []);

/** The stored session, while it is still that one: what comes late belongs to nobody. */
export function sessionOf(id: string): LifeDesignSession | null {
  const session = storedSession();
  return session?.id === id ? session : null;
}

/** Whether there was such a session to add it to. */
export function addToSession(id: string, said: Said): boolean {
  const session = sessionOf(id);
  if (session) void keep({ lifeDesignSession: withMessage(session, said) });
  return session !== null;
}

/** The last chapter also puts the blueprint into the archive. */
export function keepChapter(id: string, content: string): Promise<boolean> {
  const session = sessionOf(id);
  if (!session) return Promise.resolve(false);
  const lifeDesignSession = withChapter(session, content);
  if (lifeDesignSession.stage !== 'done') return keep({ lifeDesignSession });
  const blueprint = createBlueprintRecord(writtenChapters(lifeDesignSession));
  const lifeDesignBlueprints = [blueprint, ...storedBlueprints()].slice(0, MAX_BLUEPRINTS);
  return keep({ lifeDesignBlueprints, lifeDesignSession });
}
