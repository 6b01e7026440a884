/** Whether a press is on selected text: the system's menu copies it. */
export function isOnSelection({ clientX: x, clientY: y }: MouseEvent): boolean {
  const selection = getSelection();
  if (!selection || selection.isCollapsed) return false;
  const lines = [...selection.getRangeAt(0).getClientRects()];
  return lines.some(({ left, right, top, bottom }) => x >= left && x <= right && y >= top && y <= bottom);
}
