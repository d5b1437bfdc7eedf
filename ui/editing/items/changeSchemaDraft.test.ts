/*
 * Walks one model through the change of its schema draft: refused, accepted, undone, and finally
 * asked for with the value it already has. The helper plays the person, answering the message box
 * while the thunk still waits for it. Comparing with `toBe` checks that the very same model object
 * is there, not just an equal one.
 */
import { expect, test } from 'vitest';
import { jsonTarget } from '../../../config/builtInTargets.ts';
import { getEmptyModel } from '../../../modelling/items/newEntities.ts';
import type { MessageBoxRequest } from '../../frame/dialogs/messageBox.ts';
import { undo } from '../../store/history.ts';
import { modelReplaced } from '../../store/mainModel.ts';
import { getChangeAction } from '../changeActions.ts';
import { createShopStore } from '../../../testing/exampleShop.ts';

test('another draft of JSON Schema changes the whole model, in one step, when the person agrees', async () => {
  const { dispatch, getState } = createShopStore();
  // Newer drafts give the exclusive limit as a number. In draft-04 it is a boolean beside
  // `minimum`, so 0 has to become `minimum: 0` with `exclusiveMinimum: true`.
  const fields = [{ id: 'age', name: 'age', type: 'numeric', childType: 'integer', exclusiveMinimum: 0 }];
  const collections = [{ id: 'person', type: 'object', collectionName: 'person', properties: fields }];
  dispatch(modelReplaced({ model: { ...getEmptyModel(jsonTarget), dbVersion: '2019-09', collections } }));
  const { mainModel: model } = getState();
  const read = () => [getState().mainModel.dbVersion, getState().mainModel.collections?.[0]?.properties?.[0]];

  const change = async (value: string, answer?: string) => {
    const selected = { category: 'model', path: [] } as const;
    // Not awaited yet: the promise settles only after the dialog has its answer, so waiting here
    // would never end.
    const changing = dispatch(
      getChangeAction('changeModelPropertyWithAdapters')({ selected, fieldKeyword: 'dbVersion', value }),
    );
    // Where nothing is asked there is no dialog, and the helper returns undefined.
    const [dialog] = getState().dialogs;
    dialog?.answer(answer);
    await changing;
    return (dialog?.request as MessageBoxRequest | undefined)?.message;
  };

  expect(await change('draft-04')).toContain('migrated to draft-04');
  expect(getState().mainModel).toBe(model);
  await change('draft-04', 'migrate');
  expect(read()).toEqual(['draft-04', { ...fields[0], minimum: 0, exclusiveMinimum: true }]);
  // A single undo has to take back both the adapted fields and the new `dbVersion`.
  dispatch(undo);
  expect(getState().mainModel).toBe(model);
  expect(await change('2019-09')).toBeUndefined();
});
