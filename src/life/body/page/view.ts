export function renderBodyStatsView(): void {}

export function initBodyPage(): void {
  renderBodyStatsView();
}
