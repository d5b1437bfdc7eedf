import { useEffect } from 'react';

/** Gives the keyboard to the page in front. Delete means what is selected: where no box is, the diagram has the focus. */
export const focusCentralPage = (): void => {
  const page = document.querySelector('.central-page');
  const diagram = page?.querySelector<HTMLElement>('.diagram-page > [tabindex]');
  if (diagram?.querySelector('[tabindex="0"]:not([aria-selected="true"])')) diagram.focus();
  else enter(page);
};

/** Moves the focus into a diagram from its tab. */
export const enterDiagramFromTab = (): void => {
  if (!document.activeElement?.closest('.centre [role=tab]')) return;
  document.querySelector<HTMLElement>('.central-page .diagram-page > [tabindex]')?.focus({ preventScroll: true });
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
  '.empty-diagram button',
  '.diagram-page > [tabindex]',
  ':is(input, textarea):enabled',
  // Typed letters would change what a list says, and the person may not look there. Outside of panes are only menus.
  '.pane :is(button, select):enabled:not([tabindex="-1"])',
];

const enter = (pane: Element | null | undefined): boolean => {
  for (const entrance of entrances) {
    pane?.querySelector<HTMLElement>(entrance)?.focus();
    if (pane?.contains(document.activeElement)) return true;
  }
  return false;
};

/**
 * What has the focus may be removed or disabled: the only hit of a search that was deleted, the button that added the
 * last part of a key, the page that was there before the first model. The browser then leaves the focus nowhere. This
 * moves it to the nearest element that is left, unless the code that removed the other has done so.
 */
export const useFocusRescue = (): void => {
  useEffect(() => {
    let way: readonly Element[] = [];
    let timer = 0;
    const isGone = (): boolean => way[0] !== undefined && (!way[0].isConnected || way[0].matches(':disabled'));
    const remember = ({ target }: FocusEvent) => {
      // Dialogs and menus don't count: after them, the focus goes back to where it was before.
      if (target instanceof Element && !target.closest('dialog, .menu')) way = listAncestors(target);
    };
    // After a press where nothing takes the focus, it is nowhere on purpose.
    const press = () => {
      if (document.activeElement === document.body && !isGone()) way = [];
    };
    const rescue = () => {
      if (document.activeElement !== document.body || document.querySelector('dialog[open], .menu')) return;
      if (isGone()) way.find((each) => each.isConnected && enter(each));
    };
    const observer = new MutationObserver(() => {
      window.clearTimeout(timer);
      if (isGone()) timer = window.setTimeout(rescue, patience);
    });
    observer.observe(document.body, {
      subtree: true,
      childList: true,
      attributes: true,
      attributeFilter: ['disabled'],
    });
    addEventListener('focusin', remember);
    addEventListener('pointerup', press);
    return () => {
      observer.disconnect();
      window.clearTimeout(timer);
      removeEventListener('focusin', remember);
      removeEventListener('pointerup', press);
    };
  }, []);
};

/** In milliseconds. */
const patience = 100;

const listAncestors = (element: Element): readonly Element[] =>
  element.parentElement ? [element, ...listAncestors(element.parentElement)] : [element];
