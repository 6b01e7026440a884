/*
 * Removes a fact from the notes and finds what still speaks of it. `forgetNoted` cleans the kept
 * fragments, the diaries, the long-term file and the fact store, and tells what it took out.
 * `whatStands` changes nothing: it looks through these notes except the fragments, and also
 * through places that `forgetNoted` doesn't touch, such as pinned lines, the chat and the
 * workspace. Both first reduce the query with `wantedIn`.
 */
import { dirname, join } from 'node:path';
import { parseJson, recordOf } from '../../../base/data/shared/objects';
import { clausesOf } from '../../../base/data/shared/sayings';
import { asText, cutText } from '../../../base/data/shared/text';
import { replaceFileSync } from '../../../base/files/main/atomic';
import { readTextFile, safeRead } from '../../../base/files/main/text-file';
import { safeUserText } from '../../../base/files/main/user-text';
import { allMemories } from '../../../chat/context/shared/memories';
import type { ToolContext } from '../../tools/main/context';
import { changedLines } from '../shared/clauses';
import { isAbout, pairsOf } from '../shared/tokenize';
import { getPaths, listDailyEntries, memoryQueue } from './conveyor/files';
import { keptFragments } from './conveyor/fragments';
import { readPinnedLines, saysWanted, wantedIn, withoutWanted } from './conveyor/pinned';
import { listDocuments } from './experience/experience-store';
import { getFactStore } from './facts/fact-store';
import { memoryFolder, readMemoryBody, scanMemoryFiles } from './workspace/memory-scan';

/**
 * The limit falls on the joined list, so the order of the places in `whatStands` decides which
 * ones get in.
 */
const MAX_STANDING = 10;
const MAX_SHOWN = 200; // characters

/** What is remembered, in one of the places where that is. */
interface Standing {
  place: string;
  text: string;
}

/**
 * Only `memoryDir` is needed; a place whose member is missing is passed over.
 */
type Places = { memoryDir: string } & Partial<Pick<ToolContext, 'store' | 'workDir' | 'experienceDir'>>;

/**
 * Listed anew at each call, so the queued second pass also covers a diary that was added since the
 * first.
 */
const notedFiles = (memoryDir: string): { place: string; path: string }[] => [
  ...listDailyEntries(memoryDir).map(({ date, filePath }) => ({ place: `${date} 的日记`, path: filePath })),
  { place: '长期印象', path: getPaths(memoryDir).longterm },
];

/** Where a fact stood that is forgotten, the lines that said it, and what has stayed of these: it may speak of the same. */
interface Forgotten {
  places: string[];
  gone: string[];
  left: string[];
}

/** Takes a fact out of all that models have noted down of the user. */
export function forgetNoted(memoryDir: string, query: string): Forgotten {
  const wanted = wantedIn(query);
  // A single character, or "用户" alone, stands in nearly everything.
  if (pairsOf(wanted).size === 0) return { places: [], gone: [], left: [] };
  // This pass runs at once, and the caller is told of its result. The queued one repeats it after
  // the work already waiting for this folder; what it finds is not reported, and its failure is
  // only logged.
  const forgotten = forgetInFiles(memoryDir, wanted);
  // What is being worked into a summary just now comes back with it.
  void memoryQueue
    .run(memoryDir, () => forgetInFiles(memoryDir, wanted))
    .catch((error) => console.warn('[memory] 忘掉的内容没有清理完:', error));
  const facts = getFactStore(memoryDir);
  // A fact goes as a whole, even if only part of it says what is wanted, so the store adds to
  // `gone` but never to `left`.
  const gone = facts.removeAll(({ content }) => saysWanted(content, wanted));
  if (gone.length > 0) forgotten.places.push('事实记忆');
  forgotten.gone.push(...gone.map(({ content }) => content));
  return forgotten;
}

function forgetInFiles(memoryDir: string, wanted: string): Forgotten {
  // Fragments are cleaned silently: neither their place nor their lines get into the result. The
  // spread keeps their other members as they were.
  for (const path of keptFragments(memoryDir)) {
    const fragment = recordOf(parseJson(readTextFile(path)));
    const said = asText(fragment.transcript);
    const transcript = withoutWanted(said, wanted);
    if (transcript !== said) replaceFileSync(path, JSON.stringify({ ...fragment, transcript }));
  }
  const forgotten: Forgotten = { places: [], gone: [], left: [] };
  for (const { place, path } of notedFiles(memoryDir)) {
    const text = readTextFile(path);
    const rest = withoutWanted(text, wanted);
    // An unchanged file is neither written nor named as a place.
    if (rest === text) continue;
    replaceFileSync(path, rest);
    forgotten.places.push(place);
    // Compares the text before and after line by line, so a line that lost only one clause can
    // still show its remainder in `left`.
    const { gone, left } = changedLines(text.split('\n'), rest.split('\n'));
    forgotten.gone.push(...gone);
    forgotten.left.push(...left);
  }
  return forgotten;
}

/** What else may speak of a fact, also where only the user can forget it. */
export function whatStands(query: string, { memoryDir, store, workDir, experienceDir }: Places): Standing[] {
  // Only an empty query ends here. The stricter test of `forgetNoted` isn't needed where nothing
  // is removed.
  const wanted = wantedIn(query);
  if (!wanted) return [];
  // Split up so that each line is matched and shown by itself, not the whole document for one
  // sentence in it.
  const lines = (place: string, text: string): Standing[] => text.split('\n').map((line) => ({ place, text: line }));
  const folder = workDir ? memoryFolder(workDir) : null;
  // Pinned lines stand first and the workspace last: with 10 hits among the earlier places,
  // nothing from the workspace is shown.
  const all = [
    ...readPinnedLines(memoryDir).map((text) => ({ place: '永久记忆', text })),
    ...notedFiles(memoryDir).flatMap(({ place, path }) => lines(place, safeRead(path))),
    ...getFactStore(memoryDir)
      .load()
      .map(({ content }) => ({ place: '事实记忆', text: content })),
    ...(store ? allMemories((key) => store.read(key)) : []).map(({ content }) => ({
      place: '聊天里的对话记忆',
      text: asText(content),
    })),
    ...lines('聊天里的用户画像', asText(store?.read('aiUserProfile'))),
    ...(experienceDir ? listDocuments(experienceDir) : []).flatMap(({ file, title, body }) =>
      lines(`做事的经验「${title}」（数据文件夹里的 experience/${file}）`, body),
    ),
    ...lines('LORWEN.md', safeUserText(join(dirname(memoryDir), 'LORWEN.md'))),
    ...(folder ? scanMemoryFiles(folder) : []).flatMap(({ filename, filePath, description }) =>
      lines(`工作区记忆 ${filename}`, `${description ?? ''}\n${readMemoryBody(filePath) ?? ''}`),
    ),
  ];
  // The whole query and each of its clauses count, and a text about any one of them is enough.
  const subjects = [wanted, ...clausesOf(wanted)];
  const near = all.filter(({ text }) => subjects.some((subject) => isAbout(text, subject)));
  return near.slice(0, MAX_STANDING).map(({ place, text }) => ({ place, text: cutText(text.trim(), MAX_SHOWN, '…') }));
}
