/*
 * Puts a model of tables and views through seeded random edits and checks against a test database
 * that view columns still hold what their source columns hold. One SQL script gives the starting
 * model, and a polyglot model is converted from it. The edit loop draws a name from a table of
 * edits, lets that entry build a thunk from the current model, dispatches it, and can run the
 * column check once the model has changed. The check writes the model as SQL, runs it, fills the
 * tables and compares what tables and views return. The tests vary the start: the plain model, a
 * derived one, a merge of two edited copies, and an update of an existing database.
 */
import { expect, test } from 'vitest';
import { atOnce } from '../common/breathe.ts';
import { compareWithBase } from '../compare/merging/compareWithBase.ts';
import { mergeModels } from '../compare/merging/mergeModels.ts';
import type { Field, TreeItem } from '../model/field.ts';
import type { IdPath } from '../model/ids.ts';
import { indexById } from '../model/indexById.ts';
import { emptyLayout } from '../model/layout.ts';
import type { Model } from '../model/model.ts';
import { textOrEmpty } from '../model/objects.ts';
import { getNameInDatabase } from '../modelling/items/idToNames.ts';
import { getItemByPath, isReference, isThere } from '../modelling/navigation.ts';
import { getEmptyModel } from '../modelling/items/newEntities.ts';
import { polyglotTarget } from '../config/builtInTargets.ts';
import { asOwnItem } from '../modelling/polyglot/asOwnItem.ts';
import { getLinks } from '../modelling/polyglot/links.ts';
import { convertToPolyglot } from '../modelling/polyglot/toPolyglot.ts';
import { changeViewStatement } from '../ui/editing/entities/changeViewStatement.ts';
import { addField } from '../ui/editing/fields/addFields.ts';
import { addReferencedFieldsToView } from '../ui/editing/fields/addFieldsToView.ts';
import { changeFieldTechnicalName } from '../ui/editing/fields/fieldNames.ts';
import { cutPasteDroppedFields, moveDownField, moveUpField } from '../ui/editing/fields/moveFields.ts';
import { copyPasteDroppedFields } from '../ui/editing/fields/pasteFields.ts';
import { removeFields } from '../ui/editing/fields/removeFields.ts';
import { selectFields } from '../ui/editing/fields/selectFields.ts';
import { changeItemProperty } from '../ui/editing/items/changeItemProperty.ts';
import { copyToClipboard, duplicateSelected, pasteFromClipboard } from '../ui/editing/items/pasteItems.ts';
import { renameItem } from '../ui/editing/names/renameItem.ts';
import { undo } from '../ui/store/history.ts';
import type { Thunk } from '../ui/store/store.ts';
import { type Chance, createChance, createPicker, listSeeds, NothingToPick } from './edits/chance.ts';
import { polyglotEdits, showUpdated } from './edits/polyglotEdits.ts';
import { randomEdits } from './edits/randomEdits.ts';
import { deriveOrUpdate } from './polyglotShop.ts';
import { modelOfDdl, writeDdl } from './exampleDdl.ts';
import { exampleTarget as target } from './examplePlugin.ts';
import { startDatabase } from './standInDatabase.ts';
import { openWindowOfViews } from './openViews.ts';
import { activate, writeAlter } from './writeAlter.ts';

// Its start takes longer than a test may.
await startDatabase('redshift');

/** The names of columns that a query needs begin with "k". Nobody deletes them. */
const model = await modelOfDdl(
  `CREATE SCHEMA s;
   CREATE TABLE s.contact (k_id int, first_name int, email int, phone int, k_note int);
   CREATE TABLE s.pet (k_owner int, name int, age int);
   CREATE VIEW s.listed (person, mail) AS SELECT first_name, email FROM s.contact WHERE k_id > 0;
   CREATE VIEW s.labelled AS SELECT c.k_id AS number, -- first
     upper(k_note::text) AS loud, email, c.phone call FROM s.contact c ORDER BY number;
   CREATE VIEW s.starred AS SELECT * FROM s.contact;
   CREATE VIEW s.renamed (a, b, c, d, e) AS SELECT * FROM s.contact;
   CREATE VIEW s.joined AS SELECT p.*, c.first_name, p.name AS called FROM s.contact c JOIN s.pet p ON 1 = 1;
   CREATE VIEW s.combined AS SELECT k_id, k_note FROM s.contact UNION SELECT k_id, k_note FROM s.contact;
   CREATE VIEW s.grouped AS SELECT k_note, count(*) AS k_count FROM s.contact GROUP BY 1;
   CREATE VIEW s.above AS SELECT person, mail FROM s.listed;
   CREATE VIEW s.higher AS SELECT person, mail FROM s.above;
   CREATE VIEW s.highest AS SELECT person, mail FROM s.higher;
   CREATE VIEW s.over_all AS SELECT * FROM s.starred;`,
  'redshift',
);

/**
 * Converted once from the unedited model and then shared: the edit that follows the polyglot model
 * changes a copy of it, and the second test derives its starting model from it.
 */
const polyglotModel = atOnce(convertToPolyglot({ target, polyglotTarget, model, withViews: true })).polyglotModel;

/** Below a derived entity, paths lead through its definition. */
const getPath = (item: TreeItem): IdPath => (isReference(item) ? [item.id, item.ref!] : [item.id]);
/**
 * Paths have two ids in an ordinary table or view, and three in a derived one, where the id of the
 * definition stands in the middle. An item that isn't found gives an empty list.
 */
const listFields = (edited: Model, item: TreeItem): readonly IdPath[] =>
  (getItemByPath(edited, getPath(item))?.properties ?? []).map(({ id }) => [...getPath(item), id]);

/**
 * The views stand twice in the list, so two draws in three go for a view and one for a table.
 */
const pickField = ({ pick, model: edited }: Chance): IdPath => {
  const { views, collections } = edited;
  return pick(listFields(edited, pick<TreeItem>(pick<readonly TreeItem[] | undefined>([views, views, collections]))));
};
const pickColumn = ({ pick, model: edited }: Chance): IdPath => pick(listFields(edited, pick(edited.collections)));

/** Whether views can do without a column. One that shows nothing else couldn't be created. */
const mayGo = ({ model: edited }: Chance, path: IdPath): boolean => {
  // The first and last ids identify owner and column whether or not a definition stands between
  // them.
  const [ownerId, fieldId] = [path[0], path.at(-1)!];
  // For a path into a view this is false, so the rule about "k_" below holds back columns of
  // tables alone.
  const column = indexById(edited.collections).has(ownerId!) && getItemByPath(edited, path);
  // Looks for another view in which every column refers to this one. While s.listed shows
  // first_name and email, neither is held back by it; once email is gone from that view,
  // first_name has to stay. A calculated column has no reference and so keeps its view from
  // counting here. A view without columns does count, because "every" is true for an empty list.
  const isAll = edited.views!.some(
    ({ id, properties = [] }) => id !== ownerId && properties.every(({ refIdPath }) => refIdPath?.includes(fieldId)),
  );
  return !isAll && !(column && getNameInDatabase(column).startsWith('k_'));
};

/**
 * The keys are the names that editRandomly draws and that failures report. An entry makes its
 * draws from the model as it was before the step. Where an edit isn't possible, it hands an empty
 * list to "pick", and editRandomly passes over the resulting NothingToPick.
 */
const edits: Readonly<Record<string, (chance: Chance) => Thunk<unknown>>> = {
  'move down': (chance) => moveDownField({ path: pickField(chance) }),
  'move up': (chance) => moveUpField({ path: pickField(chance) }),
  rename: (chance) => {
    const path = pickField(chance);
    // The prefix has to survive a rename, or mayGo would later let a column go that a query needs.
    // So k_note may become "k_Newc", while email may become "Newc".
    const isKept = getNameInDatabase(getItemByPath(chance.model, path)!).startsWith('k_');
    const value = `${isKept ? 'k_' : ''}${chance.pick(['new', 'New', 'new name'])}${chance.pick([...'abcdefghijklmn'])}`;
    const siblings = getItemByPath(chance.model, path.slice(0, -1))?.properties ?? [];
    // Compared without case, as checkColumns does with names: "Newa" and "newa" would be one
    // column there.
    const isTaken = siblings.some((each) => getNameInDatabase(each).toLowerCase() === value.toLowerCase());
    return chance.pick(isTaken ? [] : [changeFieldTechnicalName({ path, value })]);
  },
  'rename a table': ({ pick, model: { collections } }) => {
    const value = pick(['people', 'animals', 'clients']);
    // Once a table bears the drawn name, the list is empty and the step changes nothing; otherwise
    // any table may get it.
    const { id } = pick(collections?.some((each) => getNameInDatabase(each) === value) ? [] : collections);
    return renameItem({ category: 'collection', id, fieldKeyword: 'code', value });
  },
  delete: (chance) => {
    const path = pickField(chance);
    return chance.pick(mayGo(chance, path) ? [removeFields({ paths: [path] })] : []);
  },
  'move a column to another table': (chance) => {
    const path = pickColumn(chance);
    const targetPath = getPath(chance.pick(chance.model.collections?.filter(({ id }) => id !== path[0])));
    // For the views, a column that moves away is gone from its old table, so the same condition
    // holds as for deleting.
    return chance.pick(
      mayGo(chance, path) ? [cutPasteDroppedFields({ paths: [path], targetPath, losses: 'known' })] : [],
    );
  },
  'switch on or off': (chance) => {
    // The value is drawn without regard to the present state, so a column may be switched to what
    // it already is.
    const { id, properties } = chance.pick(chance.model.views);
    return changeItemProperty({
      selected: { category: 'field', path: [id, chance.pick(properties).id] },
      fieldKeyword: 'isActivated',
      value: chance.pick([true, false]),
    });
  },
  'show a column': (chance) =>
    addReferencedFieldsToView({
      path: [chance.pick(chance.model.views).id],
      placing: 'add',
      fields: [pickColumn(chance)],
    }),
  'drag a column into a view': (chance) =>
    copyPasteDroppedFields({
      paths: [pickField(chance)],
      targetPath: [chance.pick(chance.model.views).id],
      targetIndex: 0,
    }),
  duplicate: randomEdits['duplicate']!,
  'duplicate a column': (chance) => (dispatch) => {
    // Both draws come before the first dispatch. The selection has to be set first, since
    // duplicateSelected isn't told which column is meant.
    const { id, properties } = chance.pick(chance.model.views);
    dispatch(selectFields([[id, chance.pick(properties).id]]));
    dispatch(duplicateSelected);
  },
  'copy and paste a column': (chance) => (dispatch) => {
    // Both draws may give the same view. The order of the four dispatches matters: copying takes
    // the first selection, and the second one has to replace it before pasting.
    const [from, to] = [chance.pick(chance.model.views), chance.pick(chance.model.views)];
    dispatch(selectFields([[from.id, chance.pick(from.properties).id]]));
    dispatch(copyToClipboard);
    dispatch(selectFields([[to.id, chance.pick(to.properties).id]]));
    dispatch(pasteFromClipboard());
  },
  'add a column to a table': ({ pick, model: { collections } }) =>
    addField({ path: getPath(pick(collections)), fieldType: 'numeric' }),
  'type a query': ({ pick, model: edited }) => {
    // Both may be the same table. The aliases "a" and "b" keep the two apart in the join.
    const [one, other] = [pick(edited.collections), pick(edited.collections)];
    const nameTable = (table: TreeItem) =>
      [indexById(edited.buckets).get(table.bucketId!)!, table].map(getNameInDatabase).join('.');
    // Puts double quotes around a name that contains a space: new namec becomes "new namec", while
    // first_name stays as it is.
    const nameColumn = (table: TreeItem) =>
      getNameInDatabase(getItemByPath(edited, pick(listFields(edited, table)))!).replace(/.* .*/, '"$&"');
    // The texts are all built before one is drawn, so a table without columns ends the step even
    // if the count would have been chosen. The aliases k_one and k_two keep the columns apart when
    // both draws give the same one.
    const items = [
      `a.${nameColumn(one)} AS k_one, b.${nameColumn(other)} AS k_two`,
      `b.*, a.${nameColumn(one)} AS k_one`,
      'count(*) AS k_all',
    ];
    return changeViewStatement({
      selected: { category: 'view', path: [pick(edited.views).id] },
      fieldKeyword: 'selectStatement',
      value: `SELECT ${pick(items)} FROM ${nameTable(one)} a JOIN ${nameTable(other)} b ON 1 = 1`,
    });
  },
  convert: polyglotEdits['convert to a polyglot model, and depend on it']!,
  'follow the polyglot model': ({ pick, model: edited }) => {
    // Columns whose names begin with "k_" stay as they are. Of the others, one in three on average
    // gets a new name, such as email_one for email, in both "name" and "code", and keeps its other
    // properties.
    const properties = (fields: readonly Field[] = []) =>
      fields.flatMap((field): readonly Field[] => {
        const name = `${field.name}_${pick(['one', 'two'])}`;
        return pick(field.name?.startsWith('k_') ? [[field]] : [[field], [field], [{ ...field, name, code: name }]]);
      });
    const change = <Item extends TreeItem>(item: Item): Item => ({ ...item, properties: properties(item.properties) });
    // Starts from the original polyglot model each time, so a column renamed by an earlier run of
    // this edit can get its first name back.
    const changed = { ...polyglotModel, collections: polyglotModel.collections!.map(change) };
    // Without a link to shop.json there is nothing to pick, and the step is passed over.
    const { vodaravoModelPath: path } = pick(getLinks(edited).filter((link) => link.vodaravoModelPath === 'shop.json'));
    return showUpdated(deriveOrUpdate({ target, model: edited, polyglotModel: changed, path }));
  },
  // Takes back whatever the store did last; if that changes the model, the result is checked like
  // that of any other edit.
  undo: () => undo,
};

/**
 * A column counts as off if it is switched off itself or if anything it is drawn from is. For
 * "mail" in s.highest, the search goes through s.higher, s.above and s.listed down to email in
 * s.contact. A missing isActivated means on, and a source that isn't found ends the search.
 */
const isOff = (edited: Model, { isActivated, refIdPath }: Field): boolean => {
  const source = refIdPath && (getItemByPath(edited, refIdPath.slice(0, 2)) as Field | undefined);
  return isActivated === false || (source !== undefined && isOff(edited, source));
};

/**
 * Gives "s.contact" without fields and "s.contact.email" with one. These are the keys by which the
 * check matches the model with the database.
 */
const nameFully = ({ buckets }: Model, owner: TreeItem, ...fields: readonly Field[]): string =>
  [indexById(buckets).get(owner.bucketId ?? '') ?? { id: '' }, owner, ...fields].map(getNameInDatabase).join('.');

/** The column of a table that a field shows, maybe through other views. */
const findSource = (edited: Model, path: IdPath): string | undefined => {
  // Follows references from view to view until the owner is a table: "mail" in s.highest ends as
  // "s.contact.email". A calculated column such as k_count has no reference and gives undefined.
  const [ownerId = '', fieldId = ''] = path;
  const field = getItemByPath(edited, [ownerId, fieldId]) as Field | undefined;
  const table = indexById(edited.collections).get(ownerId);
  if (table && field) return nameFully(edited, table, field);
  return field?.refIdPath && findSource(edited, field.refIdPath);
};

/**
 * A column without a reference, such as a count, has nothing that could be gone.
 */
const isShownThere = (edited: Model, { refIdPath }: Field): boolean => !refIdPath || isThere(edited, refIdPath);

/** Views that need what is switched off or gone are comments. */
const isListed = (script: string, edited: Model, view: TreeItem): boolean =>
  new RegExp(`^CREATE VIEW ${nameFully(edited, view)}\\b`, 'm').test(script);

/** Creates the database of a model, and compares what the columns of its views hold with their sources. */
const checkColumns = async (given: Model, edit: string, old?: Model): Promise<void> => {
  // Looks for dangling references in the model itself before any SQL is written, so that they are
  // reported as such and not as an error of the database.
  const lost = given.views!.flatMap(({ properties = [] }) => properties.filter((field) => !isShownThere(given, field)));
  expect(lost, `${edit}: views show what is gone`).toEqual([]);
  const asOwn = <Item extends TreeItem>(items: readonly Item[] = []) => items.map((item) => asOwnItem(given, item));
  // isOff and findSource look fields up by owner and field id alone, without the id of a
  // definition, so they get the entities as asOwnItem returns them. The scripts are still written
  // from the given model.
  const edited: Model = { ...given, collections: asOwn(given.collections), views: asOwn(given.views) };
  const database = await startDatabase('redshift');
  await database.clear();
  const script = await writeDdl(given, { format: 'redshift' });
  const update = old ? await writeAlter(old, given, { matching: 'id', format: 'redshift' }) : '';
  // No column has values yet that a person has to copy first.
  const isWhole = edited.views!.every((view) => isListed(script, edited, view));
  // The activated form runs after the plain update, and only if the full script creates every
  // view. Otherwise an empty text takes its place.
  const updates = [update, isWhole ? activate(update) : ''];
  // With an old model, the database is first created as that model describes it and then updated;
  // without one, it is created directly from the given model. The comparison below is the same for
  // both ways.
  for (const each of old ? [await writeDdl(old, { format: 'redshift' }), ...updates] : [script]) {
    await database.run(each).catch((cause: unknown) => {
      throw new Error(edit, { cause });
    });
  }
  // The tables are filled after the last change of their structure, so the values needn't survive
  // an update. Views read them afterwards.
  await database.fill();
  const values = new Map((await database.readValues()).map((column) => [column.name.toLowerCase(), column.values]));
  // Until a person has adapted its query, an update leaves a view as it was.
  const isLeft = ({ name }: { readonly name: string }): boolean =>
    edited.views!.some((view) => !isListed(script, edited, view) && name.startsWith(`${nameFully(edited, view)}.`));
  // Views left as they were are taken out here, and those that aren't listed are missing from
  // "wanted" too, so neither side expects them.
  const shown = new Map(
    (await database.readViews())
      .filter((column) => !isLeft(column))
      .map((column) => [column.name.toLowerCase(), column.values]),
  );
  /** The views by their names, each with its columns in their order. An update moves no column of a table. */
  const list = (columns: ReadonlyMap<string, string | undefined>) =>
    Map.groupBy(old ? [...columns].toSorted() : columns, ([name]) => name.split('.', 2).join('.'));
  // Expects a column for each field that is on, in a view that the script creates.
  const wanted = edited.views!.flatMap((view) =>
    (isListed(script, edited, view) ? view.properties! : []).flatMap(
      (field): readonly [string, string | undefined][] => {
        const source = findSource(edited, [view.id, field.id]);
        const name = nameFully(edited, view, field).toLowerCase();
        // A column that is off must not appear at all. One with a source has to hold the values of
        // that source. For a calculated one, the values found are taken as they are, so that just
        // its presence and its place are checked.
        return isOff(edited, field) ? [] : [[name, source ? values.get(source.toLowerCase()) : shown.get(name)]];
      },
    ),
  );
  expect(list(shown), `${edit}\n${script}\n${update}`).toEqual(list(new Map(wanted)));
};

/**
 * Without "check" the steps run unchecked, without "names" any edit may be drawn, and without
 * "start" the model of the script above is used.
 */
interface Editing {
  readonly pick: Chance['pick'];
  /**
   * Counts attempts: a step that finds nothing to pick is used up as well.
   */
  readonly steps: number;
  readonly check?: typeof checkColumns;
  readonly names?: readonly string[];
  readonly start?: Model;
}

/**
 * Edits one window's store step by step and returns its last model. The picker belongs to the
 * caller, so several calls can go on with one sequence of draws.
 */
const editRandomly = async (editing: Editing): Promise<Model> => {
  const { pick, steps, check, names = Object.keys(edits), start = model } = editing;
  const { dispatch, getState } = openWindowOfViews(start);
  for (let step = 0; step < steps; step += 1) {
    const name = pick(names);
    const { mainModel: before } = getState();
    try {
      await dispatch(edits[name]!(createChance(target, before, pick)));
    } catch (error) {
      // An edit that had nothing to pick is no failure. Anything else is thrown again with the
      // step and the name of the edit, which are needed to find it in a seeded run.
      if (!(error instanceof NothingToPick)) throw new Error(`Step ${step}, ${name}`, { cause: error });
    }
    // Compares the objects, not their contents, so the costly check is left out where the store
    // still holds the same model. It runs outside the "try", as it gets its own label for
    // failures.
    if (getState().mainModel !== before) await check?.(getState().mainModel, `Step ${step}, ${name}`);
  }
  return getState().mainModel;
};

test.each(listSeeds(6))('each column of a view holds what its source holds, after any edit (seed %i)', async (seed) => {
  await editRandomly({ pick: createPicker(seed), steps: 25, check: checkColumns });
});

test.each(listSeeds(6))('and so in a derived model (seed %i)', async (seed) => {
  const pick = createPicker(seed);
  const { dispatch, getState } = openWindowOfViews(
    deriveOrUpdate({ target, model: getEmptyModel(target), polyglotModel }).model,
  );
  // Its views have lost their queries.
  for (const { name, selectStatement } of model.views!) {
    // The derived views are found by their names in the current state.
    const path = [getState().mainModel.views!.find((view) => view.name === name)!.id];
    // Each view gets its old query back or stays without one, by chance. In s.above, s.higher and
    // s.highest, the named columns give way to "*", as in SELECT * FROM s.listed.
    const value = pick([textOrEmpty(selectStatement).replace('person, mail', '*'), '']);
    if (value)
      await dispatch(
        changeViewStatement({ selected: { category: 'view', path }, fieldKeyword: 'selectStatement', value }),
      );
  }
  // Goes on with the same picker, so the seed settles both the queries above and the edits.
  await editRandomly({ pick, steps: 25, check: checkColumns, start: getState().mainModel });
});

/**
 * Pairs the id of a view with the id of the column it shows. Renaming changes neither, so the two
 * sides of a merge stay comparable.
 */
const listShown = ({ views }: Model): readonly string[] =>
  views!.flatMap(({ id, properties = [] }) => properties.map(({ refIdPath }) => `${id} ${refIdPath?.at(-1)}`));

test.each(listSeeds(6))('and after the edits of two people are merged (seed %i)', async (seed) => {
  const pick = createPicker(seed);
  const names = Object.keys(edits).filter((name) => name !== 'type a query');
  // Both start from the same model, which is also the base of the comparison. They run one after
  // the other, so their draws from the shared picker come in a fixed order.
  const [left, right] = [await editRandomly({ pick, names, steps: 5 }), await editRandomly({ pick, names, steps: 5 })];
  const toDocument = (each: Model) => ({ model: each, layout: emptyLayout });
  const sides = { target, left: toDocument(left), right: toDocument(right) };
  const { comparison, decisions } = atOnce(compareWithBase(sides, toDocument(model)));
  // Merges with the decisions as compareWithBase gives them, without a person changing any.
  const merged = atOnce(mergeModels(comparison, decisions)).model;
  const [ofRight, ofMerged] = [right, merged].map((each) => new Set(listShown(each)));
  // What just one side still shows may be gone after the merge; what both show may not.
  const lost = listShown(left).filter((each) => ofRight!.has(each) && !ofMerged!.has(each));
  // A conflict below the level of a whole entity is a question for a person, so in that case
  // nothing is claimed about lost columns.
  const isAsked = comparison.differences.some(({ isConflict, path }) => isConflict && path.length > 1);
  expect(isAsked ? [] : lost, 'what views show on both sides').toEqual([]);
  // Each may have deleted the columns that the other one has left, and no database has a view without any.
  if (merged.views!.every(({ properties = [] }) => properties.length > 0)) await checkColumns(merged, 'Merged');
});

test.each(listSeeds(6))('and after an update of the database (seed %i)', async (seed) => {
  // The five edits run unchecked. Passing the starting model as the old one makes the check create
  // its database first and then alter it to fit the edited model.
  await checkColumns(await editRandomly({ pick: createPicker(seed), steps: 5 }), 'Updated', model);
});
