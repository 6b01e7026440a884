/*
 * True only while the document is visible and the hash names the welcome page.
 */
import { parseHash } from '../../../shell/ui/page/pages';

export const isHomeSeen = (): boolean => document.visibilityState === 'visible' && parseHash().module === 'welcome';
