/** On a Mac the hints in the markup name its own key. Texts drawn later see to it themselves. */
export function showMacKeys(): void {
  if (!navigator.platform.includes('Mac')) return;
  const mac = (text: string): string => text.replaceAll('Ctrl+', 'Cmd+');
  const texts = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
  while (texts.nextNode()) {
    const { currentNode } = texts;
    if (currentNode.nodeValue?.includes('Ctrl+')) currentNode.nodeValue = mac(currentNode.nodeValue);
  }
  for (const element of document.querySelectorAll<HTMLElement>('[title*="Ctrl+"]')) element.title = mac(element.title);
}
