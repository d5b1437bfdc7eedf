import { useEffect } from 'react';

/** Gives the keyboard to the page in front. Delete means what is selected: where no box is, the diagram has the focus. */
export const focusCentralPage = (): void => {
  const page = document.querySelector('.central-page');
  const diagram = page?.querySelector<HTMLElement>('.diagram-page > [tabindex]');
  if (diagram?.querySelector('[tabindex="0"]:not([aria-selected="true"])')) diagram.focus();
  else enter(page);
};

/** F6 goes to the next pane, with Shift to the one before. */
export const usePaneKeys = (): void => {
  useEffect(() => {
    const pressKey = (event: KeyboardEvent) => {
      if (event.key !== 'F6') return;
      event.preventDefault();
      if (document.querySelector('dialog[open], [role="menu"]')) return;

      const panes = [
        ...document.querySelectorAll('aside.pane, .central-page, .centre > .pane:not(.page), .repository > .pane'),
      ];
      const present = panes.findIndex((pane) => pane.contains(document.activeElement));
      enter(panes.at(event.shiftKey ? Math.max(present, 0) - 1 : (present + 1) % panes.length));
    };
    addEventListener('keydown', pressKey);
    return () => removeEventListener('keydown', pressKey);
  }, []);
};

/** What a pane is there for comes before its tools. */
const entrances = [
  '[role="tree"] [tabindex="0"]',
  ':is(input, select, textarea):enabled',
  '.empty-diagram button',
  '.diagram-page > [tabindex]',
  'button:enabled:not([tabindex="-1"])',
];

const enter = (pane: Element | null | undefined): void => {
  for (const entrance of entrances) {
    pane?.querySelector<HTMLElement>(entrance)?.focus();
    if (pane?.contains(document.activeElement)) return;
  }
};
