import { publish } from '../../modules/page/modules';

const REFERENCES: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;', "'": '&#39;' };

/** Plain text as markup, safe as content and inside a quoted attribute. */
export function escapeHtmlText(text: unknown): string {
  return String(text ?? '').replace(/[&<>"']/g, (character) => REFERENCES[character]!);
}

publish('escapeHtmlText', escapeHtmlText);
