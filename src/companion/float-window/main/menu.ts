/*
 * Builds the companion's menu as plain items with labels, check marks and click callbacks, and
 * touches neither window nor store itself. Each click goes out through the `Actions` the caller
 * supplies. Check marks and the values that clicks send are fixed at building time, so the menu
 * has to be built anew for each opening.
 */
import type { FloatBehaviorPatch, FloatRoute } from '../../../shell/bridge/shared/types';
import type { MenuItem } from '../../../shell/host/main/host';
import type { FloatBehavior } from '../../../shell/store/shared/records';

interface Actions {
  open(route: FloatRoute): void;
  interact(action: 'candy' | 'tickle'): void;
  setOnTop(on: boolean): void;
  resetPlace(): void;
  change(patch: FloatBehaviorPatch): void;
}

/**
 * The type checks each route but doesn't demand all of them; 'finance' and 'memo' stand in the top
 * level of the menu instead.
 */
const PAGES: readonly [label: string, route: FloatRoute][] = [
  ['打开Chat', 'ai'],
  ['打开Agent', 'agent'],
  ['打开日历', 'calendar'],
  ['打开便利贴', 'stickynotes'],
  ['打开学习', 'study'],
  ['打开思维导图', 'workmode'],
  ['打开挑战', 'challenge'],
  ['打开运动', 'exercise'],
  ['打开设置', 'settings'],
];

/**
 * `as const` keeps the levels as literal types, so that they fit the patch without a cast.
 */
const LIVELINESS = [
  ['活泼 · 安静', 'quiet'],
  ['活泼 · 正常', 'normal'],
  ['活泼 · 戏精', 'drama'],
] as const;

/**
 * `resetPlace` and `change` are passed on without their object, so the caller's functions must not
 * depend on `this`.
 */
export function floatMenu(behavior: FloatBehavior, isOnTop: boolean, actions: Actions): MenuItem[] {
  const page = (label: string, route: FloatRoute): MenuItem => ({ label, click: () => actions.open(route) });
  return [
    page('问Lorwen', 'ai'),
    page('记一笔', 'finance'),
    page('去手账', 'memo'),
    { separator: true },
    { label: '喂颗糖', click: () => actions.interact('candy') },
    { label: '挠挠痒', click: () => actions.interact('tickle') },
    { separator: true },
    { label: '始终置顶', checked: isOnTop, click: () => actions.setOnTop(!isOnTop) },
    { label: '重置位置', click: actions.resetPlace },
    { separator: true },
    { label: '打开模块', submenu: PAGES.map(([label, route]) => page(label, route)) },
    { label: '陪伴设置', submenu: behaviorMenu(behavior, actions.change) },
  ];
}

function behaviorMenu(behavior: FloatBehavior, change: Actions['change']): MenuItem[] {
  const { theater, liveliness, gazeFollow, interact, focusQuiet } = behavior;
  // The patch holds the opposite of the present value: with `gazeFollow` true the item is checked,
  // and a click sends `{ gazeFollow: false }`.
  const choice = (label: string, checked: boolean, patch: FloatBehaviorPatch): MenuItem => ({
    label,
    checked,
    click: () => change(patch),
  });
  return [
    choice('自主小剧场', theater, { theater: !theater }),
    ...LIVELINESS.map(
      ([label, level]): MenuItem => ({
        label,
        radio: true,
        checked: level === liveliness,
        // Sends its own level, not an opposite; a click on the checked one sends the same level
        // again.
        click: () => change({ liveliness: level }),
      }),
    ),
    choice('眼神跟随鼠标', gazeFollow, { gazeFollow: !gazeFollow }),
    choice('靠近打招呼', interact.approach, { interact: { approach: !interact.approach } }),
    choice('逗一逗会闹', interact.tease, { interact: { tease: !interact.tease } }),
    choice('专注期安静陪坐', focusQuiet, { focusQuiet: !focusQuiet }),
  ];
}
