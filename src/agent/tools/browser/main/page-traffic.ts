import type { Page, Request } from 'playwright-core';

/** What a page waits for from its server. */
export class PageTraffic {
  /** Why an address didn't open; "" when it did. */
  failure = '';
  /** Where the page was led last, also when it never got there. */
  address = '';
  private navigation: Request | null = null;
  /** Data, and the contents of frames. */
  private readonly asked = new Set<Request>();

  constructor(page: Page) {
    const isPage = (request: Request): boolean => request.isNavigationRequest() && request.frame() === page.mainFrame();
    page.on('request', (request) => {
      if (isPage(request)) {
        this.navigation = request;
        this.address = request.url();
      } else if (request.isNavigationRequest() || ['xhr', 'fetch'].includes(request.resourceType()))
        this.asked.add(request);
    });
    page.on('requestfinished', (request) => this.asked.delete(request));
    page.on('requestfailed', (request) => {
      this.asked.delete(request);
      if (request !== this.navigation) return;
      const reason = request.failure()?.errorText ?? '';
      // After any other failure the browser goes on to a page of its own, which would cut off whatever begins before.
      if (reason === 'net::ERR_ABORTED') this.navigation = null;
      else this.failure = reason;
    });
    page.on('response', (response) => {
      // "No content" leaves the page as it is.
      if ([204, 205].includes(response.status()) && response.request() === this.navigation) this.navigation = null;
    });
    page.on('close', () => this.begin());
    page.on('framenavigated', (frame) => {
      if (frame === page.mainFrame()) this.navigation = null;
    });
  }

  /** Another page is on its way. */
  get isLoading(): boolean {
    return this.navigation !== null;
  }

  get isAsking(): boolean {
    return this.asked.size > 0;
  }

  /** What came before, such as a question that the server leaves open, holds up no later action. */
  begin(): void {
    this.failure = '';
    this.address = '';
    this.navigation = null;
    this.asked.clear();
  }
}
