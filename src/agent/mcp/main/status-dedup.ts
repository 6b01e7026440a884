/** Lets the windows hear of each server once in a run of the application, so that no task repeats it. */
export class McpStatusDedup {
  private readonly announced = new Set<string>();

  shouldBroadcast(event: { server?: unknown } | null | undefined): boolean {
    const server = event?.server;
    if (typeof server !== 'string' || !server) return true;
    const isNews = !this.announced.has(server);
    this.announced.add(server);
    return isNews;
  }

  reset(): void {
    this.announced.clear();
  }
}
