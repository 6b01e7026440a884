/*
 * Holds the colours of the share pictures for each theme and turns stored settings of unknown
 * shape into a valid theme and width.
 */
import type { ShareConfig } from '../../../../shell/store/shared/records';

/** The same in both skins: the pictures leave the application. */
export const THEMES = {
  /** Warm paper white. */
  light: {
    bg: '#FFFEF9',
    headerName: '#6B5E52',
    headerDate: '#9A8B7A',
    footer: '#9A8B7A',
    avatarBg: '#8B5A4A',
    avatarText: '#FFFFFF',
    userBubble: '#8B5A4A',
    userText: '#FFFFFF',
    asstBubble: '#FFFFF8',
    asstBorder: '#E8E0D5',
    asstText: '#3D3229',
  },
  /** Rice paper and ink. */
  ink: {
    bg: '#FAF7F0',
    headerName: '#3D3229',
    headerDate: '#6B5E52',
    footer: '#6B5E52',
    avatarBg: '#3D3229',
    avatarText: '#FAF7F0',
    userBubble: '#3D3229',
    userText: '#FAF7F0',
    asstBubble: '#F5F0E6',
    asstBorder: '#E0D6C2',
    asstText: '#3D3229',
  },
  /** Pale cherry. */
  sakura: {
    bg: '#FDF6F5',
    headerName: '#7A5A54',
    headerDate: '#A98C85',
    footer: '#A98C85',
    avatarBg: '#D08A82',
    avatarText: '#FFFFFF',
    userBubble: '#D08A82',
    userText: '#FFFFFF',
    asstBubble: '#FFFFFF',
    asstBorder: '#F0D8D4',
    asstText: '#4A3633',
  },
} as const;

/**
 * Compares with the theme's own keys instead of looking the value up, so that an inherited name
 * such as "toString" does not pass as a theme. Missing settings, null and unknown values end as
 * "light" and "phone"; only the exact word "desktop" gives the wide page.
 */
export const shareConfig = (stored: { theme?: unknown; width?: unknown } | null | undefined): ShareConfig => ({
  theme: (Object.keys(THEMES) as ShareConfig['theme'][]).find((theme) => theme === stored?.theme) ?? 'light',
  width: stored?.width === 'desktop' ? 'desktop' : 'phone',
});
