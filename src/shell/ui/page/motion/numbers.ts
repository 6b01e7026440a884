import { gsap } from 'gsap';
import { reducedMotion } from './core';

interface TickOptions {
  prefix?: string;
  suffix?: string;
  decimals?: number;
  duration?: number;
  /** In the place of the usual text. */
  format?: (value: number) => string;
}

const running = new WeakMap<Element, gsap.core.Tween>();

/** Digits grouped by threes, with exactly that many decimals. */
export function numberText(value: number, options: TickOptions = {}): string {
  const { prefix = '', suffix = '', decimals = 0, format } = options;
  if (format) return format(value);
  const digits = { minimumFractionDigits: decimals, maximumFractionDigits: decimals };
  // A tiny negative number rounds to "-0".
  const rounded = Number(value.toFixed(decimals)) || 0;
  return prefix + rounded.toLocaleString('zh-CN', digits) + suffix;
}

/** Counts from the value shown last, which the element keeps in `data-tick-v`, to the new one. */
export function tickTo(element: HTMLElement | null | undefined, value: number, options: TickOptions = {}): void {
  if (!element) return;
  const start = Number(element.dataset.tickV) || 0;
  element.dataset.tickV = String(value);
  running.get(element)?.kill();
  const write = (number: number): void => {
    element.textContent = numberText(number, options);
  };
  if (start === value || reducedMotion.now) {
    write(value);
    return;
  }
  const counter = { value: start };
  const count = gsap.to(counter, {
    value,
    duration: options.duration ?? 1.2,
    ease: 'power2.out',
    onUpdate: () => write(counter.value),
    onComplete: () => write(value),
  });
  running.set(element, count);
}
