/*
 * Plays the way from the help box to the support letter, with a host that only records the
 * addresses it is asked to open.
 */
import { expect, test } from 'vitest';
import type { Host } from '../../host/host.ts';
import { createWindowStore } from '../../store/store.ts';
import { showHelpInfoModal } from './helpInfo.ts';

test('who reads about a missing feature can ask for it', async () => {
  const opened: string[] = [];
  const request = (_channel: string, { address }: { readonly address: string }) => opened.push(address);
  const store = createWindowStore({ services: { host: { main: { request } } as unknown as Host } });

  const buttons = ['contactSupport', 'close'];
  const info = { title: 'Geo', content: 'Not here yet', buttons, featureNameForHelp: 'maps' };
  // Not awaited yet: the promise settles only after the dialog has its answer, which the test
  // gives below.
  const shown = store.dispatch(showHelpInfoModal(info));
  const [dialog] = store.getState().dialogs;
  expect(dialog?.request).toMatchObject({
    title: 'Geo',
    html: 'Not here yet',
    buttons: { contactSupport: 'Contact support', close: 'Close' },
  });

  dialog?.answer('contactSupport');
  await shown;
  // The feature's name has to come through into the subject of the mail address.
  expect(new URL(opened[0] ?? '').searchParams.get('subject')).toBe('Feature request: maps');
});
