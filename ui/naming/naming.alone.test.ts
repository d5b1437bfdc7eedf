/*
 * Checks what naming conventions do to a model, in a test window whose vocabulary is a CSV file in
 * a temporary folder. `openWith` puts the target options and then the document into the store, the
 * tests dispatch actions on it, and `listNames` flattens the resulting tree to lines such as
 * `Customer: cust`. The model constant is shared between the tests, so the store must leave it
 * unmodified.
 */
import { mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { importParts } from '../../formats/importing/importParts.ts';
import type { TreeItem } from '../../model/field.ts';
import { emptyLayout } from '../../model/layout.ts';
import type { Model } from '../../model/model.ts';
import { getName } from '../../modelling/items/idToNames.ts';
import { createWindowWithFiles } from '../../testing/windowWithFiles.ts';
import { changeFieldBusinessName } from '../editing/fields/fieldNames.ts';
import { copyPasteDroppedFields } from '../editing/fields/pasteFields.ts';
import { getWholeConvention } from '../editing/names/namingConvention.ts';
import { showDocument } from '../lifecycle/opening/showDocument.ts';
import { modelPropertiesChanged } from '../store/mainModel.ts';
import { undo } from '../store/history.ts';
import { optionFilesRead } from '../store/targetOptions.ts';
import { getTarget } from '../store/targets.ts';
import { applyNamingConventions } from './applyNamingConventions.ts';

/**
 * The fields differ in what a convention must heed: a key named `_id`, a code marked as made by
 * the convention, a nested field and a pattern field. The index filter and the view's pipeline
 * name a field by its path inside JSON text, so a renaming has to reach into strings as well.
 */
const model: Model = {
  id: 'model',
  appTarget: 'MONGODB',
  modelName: 'Web shop',
  collections: [
    {
      id: 'orders',
      collectionName: 'Customer orders',
      properties: [
        { id: 'key', name: '_id', type: 'objectId' },
        { id: 'day', name: 'Order date', code: 'old', type: 'date', quorvelanMeta: { namingConvention: 'code' } },
        {
          id: 'buyer',
          name: 'Customer',
          type: 'document',
          properties: [{ id: 'city', name: 'Home town', type: 'string' }],
        },
        { id: 'any', name: '^Any$', type: 'string', isPatternField: true },
      ],
      indexes: [{ id: 'near', partialFilterExpression: '{"Customer.Home town":"Ghent"}' }],
    },
  ],
  views: [{ id: 'local', name: 'Local', viewOn: 'orders', pipeline: '[{"$match":{"Customer.Home town":"Ghent"}}]' }],
};

const openWith = (namingConventions: object, vocabulary?: string) => {
  // A folder for each call keeps the vocabulary of one test out of the next.
  const folder = mkdtempSync(join(tmpdir(), 'naming-'));
  const pathToFile = join(folder, 'terms.csv');
  // Without a vocabulary the options still point to `terms.csv`, which then doesn't exist. The
  // last test needs just that.
  if (vocabulary) writeFileSync(pathToFile, vocabulary);
  const store = createWindowWithFiles(folder);
  // What a test passes in is spread last and so wins over these defaults.
  const options = {
    conversionSource: { type: 'file', pathToFile },
    businessToTechnicalConversion: { caseType: 'snakeCase' },
    ...namingConventions,
  };
  store.dispatch(optionFilesRead({ MONGODB: { namingConventions: options } }));
  store.dispatch(showDocument({ document: { model, layout: emptyLayout } }));
  return store;
};

/**
 * A parent comes before its nested fields. An item without a code leaves the part after the colon
 * empty, as in `^Any$: `.
 */
const listNames = (items: readonly TreeItem[] = []): readonly string[] =>
  items.flatMap((item) => [`${getName(item)}: ${item.code ?? ''}`, ...listNames(item.properties)]);

test('a whole model gets its technical names in one step, and what knows fields by name follows', async () => {
  const { dispatch, getState } = openWith({ nameCoupling: 'businessToTechnical' }, 'Customer,CUST\nHome town,CITY');
  await dispatch(applyNamingConventions({ applyTo: 'entire_model' }));

  const { code, collections, views } = getState().mainModel;
  const { indexes } = collections![0]!;
  // The vocabulary replaces words within a name, and then comes the case: `Customer orders` turns
  // into `CUST orders` and `cust_orders`, while `Order date` has no entry and only gets its
  // underscore. The old code of `day` gives way without a question because its meta marks it as
  // converted.
  expect([code, ...listNames(collections), views?.[0]?.pipeline, indexes]).toEqual([
    'web_shop',
    'Customer orders: cust_orders',
    '_id: _id',
    'Order date: order_date',
    'Customer: cust',
    'Home town: city',
    '^Any$: ',
    '[{"$match":{"cust.city":"Ghent"}}]',
    [{ id: 'near', partialFilterExpression: '{"cust.city":"Ghent"}' }],
  ]);
  // Coupling goes on after the conversion: a new business name brings its technical name along.
  dispatch(changeFieldBusinessName({ path: ['orders', 'day'], value: 'Customer since' }));
  expect(listNames(getState().mainModel.collections)).toContain('Customer since: cust_since');
  dispatch(undo);
  // The first undo takes back the business name, the second the whole conversion. `toBe` asks for
  // the very same object, so the conversion must be a single step in the history.
  dispatch(undo);
  expect(getState().mainModel).toBe(model);
});

// Coupled names only: the collection has no code and keeps none, while `day` is converted. From
// technical to business, `old` becomes the name too, and the collection without a code gets its
// own name as code. Without coupling, codes stay unless they are to be cleared.
test.each([
  ['businessToTechnical', { applyTo: 'coupled_names' }, ['Customer orders: ', 'Order date: order_date']],
  ['technicalToBusiness', { applyTo: 'entire_model' }, ['Customer orders: Customer orders', 'old: old']],
  ['no', { applyTo: 'entire_model' }, ['Customer orders: ', 'Order date: old']],
  ['no', { applyTo: 'entire_model', clearTechnicalNames: true }, ['Customer orders: ', 'Order date: ']],
] as const)('coupling "%s" for %j', async (nameCoupling, scope, names) => {
  const { dispatch, getState, subscribe } = openWith({ nameCoupling }, 'Amount,AMT');
  // A question that comes up is answered from the subscription, as the awaited conversion below
  // would otherwise wait for it.
  subscribe(() => getState().dialogs[0]?.answer('apply'));
  await dispatch(applyNamingConventions(scope));
  expect(listNames(getState().mainModel.collections)).toEqual(expect.arrayContaining([...names]));
});

test('names that were typed are replaced only if the person agrees, and names that siblings then share are told', async () => {
  const { dispatch, getState } = openWith({ nameCoupling: 'businessToTechnical' }, 'Order date,DAY\nCustomer,DAY');
  const [orders] = model.collections!;
  const [key, day, ...others] = orders!.properties!;
  // With its meta emptied, `old` counts as typed by hand, and so does `KNA1`. These are the two
  // names in the question.
  const collections = [{ ...orders!, code: 'KNA1', properties: [key!, { ...day!, quorvelanMeta: {} }, ...others] }];
  dispatch(modelPropertiesChanged({ collections }));
  const apply = async (choice?: string) => {
    // Not awaited yet: the action goes on only after the dialog is answered, so waiting here would
    // block the test.
    const applied = dispatch(applyNamingConventions({ applyTo: 'entire_model' }));
    await expect.poll(() => getState().dialogs).toMatchObject([{ name: 'messageBox' }]);
    const [dialog] = getState().dialogs;
    dialog!.answer(choice);
    await applied;
    return [dialog!.request, getState().mainModel.collections?.[0]?.code, getState().toast.text];
  };
  const asked = { message: expect.stringContaining('would be replaced (2): KNA1, old') };
  // Cancelling comes first, since it must leave both names in place for the second round to ask
  // about them again.
  expect(await apply('cancel')).toMatchObject([asked, 'KNA1', '']);
  // `Order date` and `Customer` both turn into `day` within the same collection, which makes one
  // name that is there twice.
  const told = 'Naming conventions applied. Now there twice: 1 name\nCustomer orders.day';
  expect(await apply('apply')).toMatchObject([asked, 'day_orders', told]);
});

test('where no name changes, nobody is told that names were converted', async () => {
  const { dispatch, getState } = openWith({ nameCoupling: 'no' }, 'Order,ORD');
  const apply = async () => {
    await dispatch(applyNamingConventions({ applyTo: 'entire_model' }));
    return getState().toast.text;
  };
  // The first time, names are freed from each other.
  expect([await apply(), await apply()]).toEqual(['Naming conventions applied', 'No name has changed']);
});

test('copies and imported items are named by the convention, too', async () => {
  const { dispatch, getState } = openWith({ nameCoupling: 'businessToTechnical' }, 'Order,ORD');
  // Only `day` carries a coupled code, so it becomes `ord_date`, and its copy is then expected as
  // `ord_date_1`.
  await dispatch(applyNamingConventions({ applyTo: 'coupled_names' }));
  dispatch(copyPasteDroppedFields({ targetPath: ['orders'], targetIndex: 0, paths: [['orders', 'day']] }));
  const { model: imported } = await importParts({
    target: getTarget(getState()),
    model: { ...getState().mainModel, definitions: { id: 'block' } },
    files: [
      {
        path: '',
        sourceKind: 'jsonSchema',
        containerName: 'Shop',
        parts: { collections: [{ id: 'lines', collectionName: 'Order lines' }] },
      },
    ],
    // Answers in place of a person, so that no dialog is needed.
    choose: async () => 'keepBoth',
    namesAre: 'business',
    convention: await dispatch(getWholeConvention),
  });
  expect(listNames(imported.collections)).toEqual(
    expect.arrayContaining(['Order date_1: ord_date_1', 'Order lines: ord_lines']),
  );
});

test('a vocabulary that is gone is told, and the options hold all the same', async () => {
  const { getState } = openWith({ displayName: 'technical' });
  expect(getState().options.namingConvention.displayName).toBe('technical');
  // The message arrives after the options are in the store, hence the polling here and none in the
  // line before.
  await expect.poll(() => getState().dialogs).toMatchObject([{ request: { title: 'Naming convention options' } }]);
});
