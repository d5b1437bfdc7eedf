/*
 * Starts the greeting three times in one window and looks at which dialog opens.
 */
import { expect, test } from 'vitest';
import { createWindowWithFiles } from '../../testing/windowWithFiles.ts';
import { changeGeneralOptions } from '../store/options.ts';
import { showOverviewAtFirstStart } from './overview.ts';

test('the overview greets once, and again only those who ask for it', async () => {
  const { dispatch, getState } = createWindowWithFiles('/');
  const start = async () => {
    // Not awaited yet: the promise settles only after the dialog is answered below.
    const greeting = dispatch(showOverviewAtFirstStart);
    const [shown] = getState().dialogs;
    shown?.answer();
    await greeting;
    return shown?.name;
  };

  // Array items are awaited in turn, so the second start sees hasGreeted.
  expect([await start(), await start()]).toEqual(['overview', undefined]);
  dispatch(changeGeneralOptions({ shouldShowAppOverview: true }));
  expect(await start()).toBe('overview');
});
