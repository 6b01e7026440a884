import { allMemories } from '../../memories';
import { type Area, searchable } from '../area';
import { memoryLine } from '../person';

/** What the user has told her. Some of it goes along in any case. */
export const memories: Area = {
  title: '记忆银行',

  byWords: (records) =>
    searchable(
      allMemories(records.read),
      ({ content }) => content,
      ([memory]) => memoryLine(memory!, records.now.getTime()),
    ),
};
