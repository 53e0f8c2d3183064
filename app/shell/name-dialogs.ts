/** Screen readers say the heading of a modal when it opens. The control kit leaves its dialogs without a name. */
export function nameDialogs(page: Document): void {
  page.addEventListener('ionModalWillPresent', ({ target }) => {
    const modal = target as HTMLElement;
    const heading = modal.querySelector('ion-title, h1, h2')?.textContent.trim();
    if (heading) modal.shadowRoot?.querySelector('[role=dialog]')?.setAttribute('aria-label', heading);
  });
}
