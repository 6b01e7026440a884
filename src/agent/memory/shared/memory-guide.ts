const TYPES_SECTION = `## Types of memory

- **user**: who the user is: role, goals, preferences, expertise. Save it when you learn something about them that will shape later work, and use it to fit your explanations and choices to this person. No negative judgments.
- **feedback**: how the user wants you to work. Save it when the user corrects you, and just as much when they confirm an approach that was not obvious. Keep only what will apply again, with the reason.
- **project**: ongoing work, goals, defects and incidents that the code and its history do not show. Write relative dates as absolute ones ("next Friday" becomes "2026-03-13").
- **reference**: where information lives in outside systems, and what it is for.

The body of a feedback or project memory states the rule or fact first, then a line "**Why:**" with the reason and a line "**How to apply:**" with when it applies.
`;

const WHAT_NOT_TO_SAVE_SECTION = `## What not to save

- code patterns, conventions, architecture, file paths, project structure: read the project instead
- version-control history: ask git
- fixes whose record is the code itself
- anything that the guideline files already say (LORWEN.md, or others such as CLAUDE.md)
- details of the current task

This holds even when the user asks you to save such a thing: ask what was surprising or non-obvious about it, and keep that.
`;

const WHEN_TO_ACCESS_SECTION = `## When to use memories

- when they seem relevant, or when the user refers to earlier work
- always when the user asks you to check, recall or remember
- when the user says to ignore memory, act as if there were none

Memories age. Verify one against the present state before you act on it; trust what you see now, and update or remove the stale memory.
`;

export const HOW_MEMORIES_LOAD_SECTION = `## How memories load

Memories of the types user and feedback stand below in full and always apply. Those of the types project and reference appear only as one line each, with name and description. Before you rely on one of them, fetch its full text with \`read_memory\` and its name; never guess what it says. A wrong name gives you the list of available ones.
`;

const TRUSTING_RECALL_SECTION = `## Before recommending from memory

A memory that names a function, a file or a flag speaks of the time when it was written. Check that it still exists before you recommend it, always when the user is about to act on it. For the current state, prefer the version history or the code.
`;

const HOW_TO_SAVE_SECTION = `## How to save

Call \`save_memory\` with name (optional, a kebab-case slug), description, type (required) and content. It writes a file under \`.lorwen/memory/\` and rebuilds \`MEMORY.md\`.

- To change a memory, edit its file with \`file_edit\` and leave the lines name, description and type at its top intact.
- A body may link other memories as [[name]], also ones that do not exist yet.
- Make descriptions specific enough to judge relevance from the one-line index.
- Update an existing memory rather than create a second one, organise by topic, and remove memories that proved wrong.
`;

/** Tells the model how a workspace's memories work. */
export const getMemorySystemPrompt = (): string =>
  [
    TYPES_SECTION,
    WHAT_NOT_TO_SAVE_SECTION,
    WHEN_TO_ACCESS_SECTION,
    HOW_MEMORIES_LOAD_SECTION,
    TRUSTING_RECALL_SECTION,
    HOW_TO_SAVE_SECTION,
  ].join('\n');
