import { expect, test } from 'vitest';
import { emptyLayout } from '../../../model/layout.ts';
import { entity, field, modelOf } from '../../../testing/documentModels.ts';
import { modelOfDdl, writeDdl } from '../../../testing/exampleDdl.ts';
import { exampleTarget as target } from '../../../testing/examplePlugin.ts';
import type { WindowServices } from '../../store/services.ts';
import { createWindowStore } from '../../store/store.ts';
import { replaceByDefinition } from './addReferences.ts';
import { convertToDefinition } from './convertToDefinition.ts';
import { copyPasteDroppedFields } from './pasteFields.ts';

test('columns that share a definition keep the names of their own keys, their own defaults and descriptions', async () => {
  const model = await modelOfDdl(`
    CREATE TABLE state (id int DEFAULT 5 CONSTRAINT pk_state PRIMARY KEY);
    CREATE TABLE tax (id int CONSTRAINT pk_tax PRIMARY KEY, no int DEFAULT 7 CONSTRAINT u_no UNIQUE);
    COMMENT ON COLUMN state.id IS 'Of a state.';
    COMMENT ON COLUMN tax.id IS 'Of a tax.';
    COMMENT ON COLUMN tax.no IS 'Of its number.';`);
  const { dispatch, getState } = createWindowStore({
    services: {} as WindowServices,
    preloadedState: { mainModel: model, layout: emptyLayout, targets: new Map([[target.target.link, target]]) },
  });
  const listOwn = async () => (await writeDdl(getState().mainModel)).match(/CONSTRAINT.*|DEFAULT \d|Of .*/g);
  const before = await listOwn();
  const [state, tax] = model.collections!.map(({ id, properties }) => properties!.map((field) => [id, field.id]));

  dispatch(convertToDefinition({ path: state![0]! }));
  const definitions = getState().mainModel.definitions!;
  const refIdPath = [model.id, definitions.id, definitions.properties![0]!.id];
  for (const path of tax!) dispatch(replaceByDefinition({ path, refIdPath, refType: 'model' }));

  expect(before).toHaveLength(8);
  expect(await listOwn()).toEqual(before);

  dispatch(copyPasteDroppedFields({ paths: [tax![1]!], targetPath: [model.id, definitions.id] }));
  expect(JSON.stringify(getState().mainModel.definitions)).not.toContain('constraintName');
});

test('a column with fields leaves them to its definition, also those with a named constraint', () => {
  const unit = field('unit', 'string', { defaultConstraintName: 'df_unit' });
  const sizes = entity('orders', [field('size', 'document', { properties: [unit] })]);
  const mainModel = modelOf([sizes], { definitions: { id: 'definitions', type: 'definitions', properties: [] } });
  const { dispatch, getState } = createWindowStore({
    services: {} as WindowServices,
    preloadedState: { mainModel, layout: emptyLayout, targets: new Map([['MONGODB', target]]) },
  });
  dispatch(convertToDefinition({ path: ['orders', 'size'] }));

  const { collections, definitions } = getState().mainModel;
  expect([collections![0]!, definitions!].map((each) => each.properties![0]!.properties)).toEqual([undefined, [unit]]);
});
