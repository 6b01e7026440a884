/*
 * Adds showSettingsPage to the shared Modules interface, for types only.
 */
import type * as pages from './pages';

declare module '../../modules/page/modules' {
  interface Modules extends Pick<typeof pages, 'showSettingsPage'> {}
}
