/**
 * Builds the text that tells the model what to remember, when to rely on it and how to save it.
 * Each section is a constant, and getMemorySystemPrompt joins the six in a fixed order. Since each
 * one ends with a line break, the joining one leaves a blank line between them. The four types
 * named first have to stay the same as MEMORY_TYPES, because parseMemoryType knows no others.
 */
const TYPES_SECTION = `## Types of memory

- **user**: who the user is: role, goals, preferences, expertise. Save what will shape later work, and fit your explanations and choices to it. No negative judgments.
- **feedback**: how the user wants you to work. Save corrections, and just as much approaches that were not obvious and that the user confirmed. Keep only what will apply again.
- **project**: ongoing work, goals, defects and incidents that the code and its history do not show. Write relative dates as absolute ones ("next Friday" becomes "2026-03-13").
- **reference**: where information lives in outside systems, and what it is for.

The body of a feedback or project memory states the rule or fact first, then a line "**Why:**" with the reason and a line "**How to apply:**" with when it applies.
`;

/**
 * What is listed here has its source elsewhere, and a copy among the memories would go stale when
 * that source changes.
 */
const WHAT_NOT_TO_SAVE_SECTION = `## What not to save

- what the project itself shows: code patterns, conventions, architecture, file paths, structure
- version-control history, and fixes whose record is the code
- what guideline files already say (LORWEN.md, or others such as CLAUDE.md)
- details of the current task

This holds even when the user asks for it: ask what was surprising or non-obvious, and keep that.
`;

/**
 * Ignoring has to be spelled out, because the memories still stand in the prompt when the user
 * says so.
 */
const WHEN_TO_ACCESS_SECTION = `## When to use memories

- when they seem relevant, or the user refers to earlier work
- always when the user asks you to check, recall or remember
- not when the user says to ignore memory: act as if there were none

Memories age. Verify one against the present state before you act on it; trust what you see now, and update or remove the stale memory.
`;

/**
 * Must agree with how the memories are put below it: a model that expects a full text there won't
 * fetch it with read_memory.
 */
export const HOW_MEMORIES_LOAD_SECTION = `## How memories load

Memories of the types user and feedback stand below in full and always apply. Of the others there is one line each, with name and description: before you rely on one, fetch its full text with \`read_memory\` and its name; never guess what it says. A wrong name gives you the list of available ones.
`;

const TRUSTING_RECALL_SECTION = `## Before recommending from memory

A function, file or flag that a memory names may be gone. Check that it still exists before you recommend it, always when the user is about to act on it. For the current state, prefer the version history or the code.
`;

/**
 * The three lines at the top of a file are what parseFrontmatter reads as key and value. A line
 * that loses this form is dropped without an error, and the memory is then without its description
 * or type.
 */
const HOW_TO_SAVE_SECTION = `## How to save

Call \`save_memory\` with name (optional, a kebab-case slug), description, type (required) and content. It writes a file under \`.lorwen/memory/\` and rebuilds \`MEMORY.md\`.

- Make descriptions specific enough to judge relevance from the one-line index.
- To change a memory, edit its file with \`file_edit\` and leave the lines name, description and type at its top intact.
- A body may link other memories as [[name]], also ones that do not exist yet.
- Update a memory rather than add a second one, organise by topic, and remove what proved wrong.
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
