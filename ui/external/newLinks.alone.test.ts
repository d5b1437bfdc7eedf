/*
 * Plays a whole round in the window's store: opening a model, referring to a second file, saving,
 * closing and opening again. The final opening must succeed without a dialog.
 */
import { writeFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { answer, pathOf, printShop, shop, store } from '../../testing/windowRun.ts';
import { getForeign } from '../../modelling/picking/fieldNodes.ts';
import { fieldPicker, type FieldPickerRequest } from '../frame/fieldPicker/fieldPicker.ts';
import { closeProject } from '../lifecycle/closeModel.ts';
import { openProject } from '../lifecycle/opening/openModel.ts';
import { saveProject } from '../lifecycle/saving/saveModel.ts';
import { referToFile } from './referToFiles.ts';

test('nobody is asked about a file that they have just referred to', async () => {
  const path = pathOf('models/shop.json');
  const shared = pathOf('models/shared.json');
  writeFileSync(path, printShop('Shop'));
  writeFileSync(shared, JSON.stringify({ type: 'object', properties: { city: { type: 'string' } } }));
  const { dispatch, getState } = store;
  await dispatch(openProject({ path }));

  // Not awaited yet, because the action can't finish until the dialogs below are answered;
  // awaiting it here would block the test.
  const referring = dispatch(referToFile({ as: 'add', path: [shop.model.collections![0]!.id] }));
  await answer({ text: shared, kind: 'relative' });
  // The picker comes up asynchronously after the file is chosen, so its name is polled before its
  // request is read.
  await expect.poll(() => getState().dialogs[0]?.name).toBe(fieldPicker.name);
  const [picker] = getState().dialogs;
  const { roots, model } = picker!.request as FieldPickerRequest;
  picker!.answer([getForeign({ model: model!, item: roots![0]! })]);
  await referring;
  await dispatch(saveProject());
  await dispatch(closeProject());
  // The opening must be awaited before the dialogs are read; the array keeps that order.
  expect([await dispatch(openProject({ path })), getState().dialogs]).toEqual([true, []]);
});
