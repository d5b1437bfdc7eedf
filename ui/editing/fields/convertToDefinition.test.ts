/*
 * Checks what a column keeps and what it hands over when it becomes a use of a shared definition.
 * The first two tests start from DDL, convert one column, point others at the new definition and
 * compare the DDL written afterwards. The third looks at the model itself for a field that has
 * fields of its own. The conversion has to come first, since the path of the definition is read
 * from the state that it leaves.
 */
import { expect, test } from 'vitest';
import { emptyLayout } from '../../../model/layout.ts';
import { entity, field, modelOf } from '../../../testing/documentModels.ts';
import { modelOfDdl, writeDdl } from '../../../testing/exampleDdl.ts';
import { exampleTarget as target } from '../../../testing/examplePlugin.ts';
import type { WindowServices } from '../../store/services.ts';
import { createWindowStore } from '../../store/store.ts';
import { changeItemProperty } from '../items/changeItemProperty.ts';
import { addReference, replaceByDefinition } from './addReferences.ts';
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
  // Lists key names, defaults and descriptions in the order written. `CONSTRAINT.*` takes the rest
  // of its line, so a default is listed separately only if it stands before the constraint or on
  // another line.
  const listOwn = async () => (await writeDdl(getState().mainModel)).match(/CONSTRAINT.*|DEFAULT \d|Of .*/g);
  const before = await listOwn();
  // Paths of the columns for each table. They stay usable after the conversion because a field
  // keeps its id when it becomes a reference.
  const [state, tax] = model.collections!.map(({ id, properties }) => properties!.map((field) => [id, field.id]));

  dispatch(convertToDefinition({ path: state![0]! }));
  const definitions = getState().mainModel.definitions!;
  const refIdPath = [model.id, definitions.id, definitions.properties![0]!.id];
  for (const path of tax!) dispatch(replaceByDefinition({ path, refIdPath, refType: 'model' }));

  // Three constraints, two defaults and three descriptions. Without this count, an expression that
  // matched nothing would let the next comparison pass.
  expect(before).toHaveLength(8);
  expect(await listOwn()).toEqual(before);

  // `tax![1]` is the column `no`, by now a reference that carries the name `u_no`. The search
  // covers all definitions, so it would also find `pk_state` if the first conversion had left it
  // there.
  dispatch(copyPasteDroppedFields({ paths: [tax![1]!], targetPath: [model.id, definitions.id] }));
  expect(JSON.stringify(getState().mainModel.definitions)).not.toContain('constraintName');
});

test('a new default of a definition reaches the columns that had the former one', async () => {
  const mainModel = await modelOfDdl('CREATE TABLE tax (rate int, old int, no int DEFAULT 7);');
  const preloadedState = { mainModel, layout: emptyLayout, targets: new Map([[target.target.link, target]]) };
  const { dispatch, getState } = createWindowStore({ services: {} as WindowServices, preloadedState });
  const [first, old, no] = mainModel.collections!.flatMap(({ id, properties }) =>
    properties!.map((each) => [id, each.id]),
  );
  dispatch(convertToDefinition({ path: first! }));
  const definitions = getState().mainModel.definitions!;
  const refIdPath = [mainModel.id, definitions.id, definitions.properties![0]!.id];
  // Sets the default on the definition, not on a column, and lists the defaults that follow a
  // closing bracket. This picks out the columns typed by the definition: `no int DEFAULT 7` is not
  // listed while it is still a plain `int`.
  const change = async (value: string) => {
    const selected = { category: 'field', path: refIdPath } as const;
    dispatch(changeItemProperty({ selected, fieldKeyword: 'default', value }));
    return (await writeDdl(getState().mainModel)).match(/(?<=\] )DEFAULT \d/g);
  };
  expect(await change('5')).toEqual(['DEFAULT 5']);

  // `old` has no default when it is replaced, while `no` brings its own 7. The reference added
  // next is a fourth column of the table.
  for (const path of [old!, no!]) dispatch(replaceByDefinition({ path, refIdPath, refType: 'model' }));
  dispatch(addReference({ path: first!.slice(0, 1), refIdPath, refType: 'model' }));
  // In column order: `rate` and `old` follow the definition from 5 to 6, `no` keeps its 7, and the
  // added reference follows too.
  expect(await change('6')).toEqual(['DEFAULT 6', 'DEFAULT 6', 'DEFAULT 7', 'DEFAULT 6']);
  expect(await change('')).toEqual(['DEFAULT 7']);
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
  // The column comes first and has no fields left; the definition has `unit` unchanged, with its
  // constraint name.
  expect([collections![0]!, definitions!].map((each) => each.properties![0]!.properties)).toEqual([undefined, [unit]]);
});
