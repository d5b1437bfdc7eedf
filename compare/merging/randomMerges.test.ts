/*
 * Checks the merging of models on documents that random edits have made, for the cases that
 * `listRandomCases` gives. In the usual course, `edit` makes a base from an empty model and then
 * two versions of it, `compareWithBase` proposes decisions for their differences, and the `merge`
 * of `createTrial` carries these out and checks that the result is sound. What should have come
 * out is then compared with what did, by `expectSame` or by lists of rows that have to be empty.
 * The helpers at the end sort out differences that a merge may rightly leave, so a change to them
 * loosens or tightens several tests at once. All choices of a test come from one picker with the
 * seed of its case, and the order of the draws is part of the case.
 */
import { expect, test } from 'vitest';
import { atOnce } from '../../common/breathe.ts';
import { isEqual } from '../../common/records.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { findSchemaViolation } from '../../formats/modelFile/findSchemaViolation.ts';
import { readModelFile } from '../../formats/modelFile/readModelFile.ts';
import { prepareModelContentForSave } from '../../formats/modelFile/writeModelFile.ts';
import { updateViews } from '../../formats/mongoDb/pipeline/updateView.ts';
import type { Document } from '../../model/document.ts';
import type { Entity } from '../../model/entity.ts';
import { getAssociatedId, type Id } from '../../model/ids.ts';
import type { AnyItem, Definition, Field, TreeItem } from '../../model/field.ts';
import { listFields, type Place } from '../../model/treeWalks.ts';
import type { Model } from '../../model/model.ts';
import { indexById } from '../../model/indexById.ts';
import { emptyLayout } from '../../model/layout.ts';
import { mapFieldsBelow } from '../../model/mapFields.ts';
import { collectIds, replaceIdsByMap } from '../../model/replaceIds.ts';
import { isBlank, isRecord, listRows, omit, pick, textOf } from '../../model/objects.ts';
import { getFieldPaths, type RelationshipRecord } from '../../model/relationship.ts';
import type { View } from '../../model/view.ts';
import { getContainerLevelKeyConfig } from '../../modelling/convert/containerKeys.ts';
import { changeItem } from '../../modelling/edits/itemAccess.ts';
import { getTypeList } from '../../modelling/fieldTypes/typeMenu.ts';
import { getItemById, indexFields } from '../../modelling/fieldIndex.ts';
import { getNameInDatabase } from '../../modelling/items/idToNames.ts';
import { getEmptyModel } from '../../modelling/items/newEntities.ts';
import { isUsed } from '../../modelling/external/unusedDefinitions.ts';
import { getItemByPath, isReference, isThere } from '../../modelling/navigation.ts';
import { getReferenceRootPath } from '../../modelling/owners.ts';
import { mapIdPaths } from '../../modelling/polyglot/mapIdPaths.ts';
import { createChance, createPicker, NothingToPick } from '../../testing/edits/chance.ts';
import { beginning, listRandomCases, targetsOfRandomModels as targets } from '../../testing/edits/createRandomModel.ts';
import { polyglotEdits } from '../../testing/edits/polyglotEdits.ts';
import { randomEdits } from '../../testing/edits/randomEdits.ts';
import { findFaults } from '../../testing/invariants.ts';
import { findMissing } from '../../testing/missingParts.ts';
import { decideDependents } from '../../ui/comparing/dependents.ts';
import { deleteItems } from '../../ui/editing/items/deleteItems.ts';
import { changeContainerKey } from '../../ui/editing/containers/containerKeys.ts';
import { chooseType } from '../../ui/properties/chooseType.ts';
import { ownerOf } from '../../ui/properties/owner.ts';
import { getDocument } from '../../ui/store/document.ts';
import type { WindowServices } from '../../ui/store/services.ts';
import { createWindowStore, type Thunk } from '../../ui/store/store.ts';
import type {
  ComparedRow,
  Comparison,
  Decision,
  Decisions,
  DifferenceType,
  PropertyDifference,
} from '../visual/comparison.ts';
import { compareModelObjects } from '../visual/compareModels.ts';
import { compareProperties } from '../visual/compareProperties.ts';
import { decideFor, takeSide, withLeftOut } from '../visual/decisions.ts';
import { findSameObjects } from './findSameObjects.ts';
import { compareWithBase } from './compareWithBase.ts';
import { listLost } from './listLost.ts';
import { isModified } from './sideChanges.ts';
import { mergeModels } from './mergeModels.ts';
import { listEnds } from '../visual/propertyEnds.ts';
import { openReference } from '../visual/shownItems.ts';
import { findTypeDifference } from '../visual/typeChanges.ts';

/**
 * Every test runs on this same list, and makes a picker of its own from the seed. So a draw that
 * is added to one test leaves the documents of the others as they are.
 */
const everyTarget = listRandomCases(3);

test.each(everyTarget)(
  'what random edits did to a $link model is found, and can be taken or left (seed $seed)',
  ({ target, seed }) => {
    // All draws below share this picker. Another call in between, or an edit with one step more,
    // gives other documents to everything after it, also where the seed is the same.
    const pick = createPicker(seed);
    const { compare, merge, expectSame } = createTrial(target);
    // Both sides go on from this one document, so what it has keeps its id on both of them. What
    // they add afterwards has nothing in common but by chance.
    const start = edit(target, { model: getEmptyModel(target), layout: emptyLayout }, { pick, steps: 50, beginning });
    const left = edit(target, start, { pick, steps: 12 });
    const right = edit(target, start, { pick, steps: 25 });

    expectSame('the saved copy', right, open(write(target, right)));
    // Here no base and no id helps: `withOtherIds` gets no ids to keep, so whatever it can rename
    // has another id in the copy. The two have to find each other by their names alone.
    const byNames = compareModelObjects({
      target,
      left: right,
      right: withOtherIds(right),
      options: { matching: 'businessName' },
    });
    expect(listDifferences(atOnce(byNames)), 'a copy under other ids').toEqual([]);

    const comparison = compare(left, right);
    // Rows that lack the type give an empty list, which `flatMap` drops. The ids are sorted since
    // the two comparisons may list the same objects in another order. What is added from one side
    // has to be what is deleted from the other one.
    const idsOf = (type: DifferenceType, { differences }: Comparison) =>
      differences.flatMap(({ types, item }) => (types.includes(type) ? item.id : [])).toSorted();
    expect(idsOf('added', compare(right, left))).toEqual(idsOf('deleted', comparison));

    expectSame('the right side', merge('all from the right', comparison, takeSide(comparison, 'right')), right);
    expectSame('the left side', merge('all from the left', comparison, takeSide(comparison, 'left')), left);
    // With an empty map of decisions, the merge has to fall back on something for every row. It
    // needn't equal either side, but no description, comment or sample of the left may have gone,
    // which is what `listSilenced` looks for.
    const undecided = merge('nothing decided', comparison, new Map());
    expect(listSilenced(compare(left, undecided)), 'nothing decided').toEqual([]);
    // This comparison leaves properties out, so its rows alone can't tell the merge about them.
    // First the texts of the left have to survive without any decision. Then `withLeftOut` adds
    // what was left out, and taking the left for all of it has to give the left side again.
    const short = atOnce(compareModelObjects({ target, left, right, options: { ignoreExtraProperties: true } }));
    expect(listSilenced(compare(left, merge('notes aren’t compared', short, new Map())))).toEqual([]);
    expectSame(
      'the left side with its notes',
      merge('notes of the left', short, takeSide(withLeftOut(short), 'left')),
      left,
    );
    // Draws a decision for one row without regard to the others: whether the object is there,
    // whether it has moved, and a side for each property. Such decisions may contradict each
    // other, so no result is expected from them but a sound model.
    const decide = ({ properties }: ComparedRow): Decision => ({
      resolution: pick([true, false]),
      moved: pick([true, false]),
      properties: Object.fromEntries(properties.map(({ key }) => [key, pick(['left', 'right'] as const)])),
    });
    // The keys say which side has changed. In both entries the changed document is `right`, and
    // the other side is `start`, which is the base as well. With one side unchanged there is
    // nothing to weigh up, so the proposed decisions must give the same as taking the changed side
    // for everything.
    const sides = { left: { left: right, right: start }, right: { left: start, right } };
    for (const changed of ['left', 'right'] as const) {
      const followed = atOnce(compareWithBase({ target, ...sides[changed] }, start));
      const whole = merge('the changed side', followed.comparison, takeSide(followed.comparison, changed));
      expectSame('one side has changed', merge('followed', followed.comparison, followed.decisions), whole);
    }
    // Nothing is compared after these two merges. The checks are those inside `merge`: no faults,
    // no violation of the schema, and a file that opens without repairs.
    const followed = atOnce(compareWithBase({ target, left, right }, start));
    merge('both sides have changed', followed.comparison, followed.decisions);
    merge('anything', comparison, new Map(comparison.differences.map((row) => [row.key, decide(row)])));
  },
);

test.each(everyTarget)(
  'what only one of two people did to a $link model is in the merged one (seed $seed)',
  ({ target, seed }) => {
    const pick = createPicker(seed);
    // Edits of polyglot models are left out here, so that the only way to a difference is what the
    // one person did in this model.
    const names = Object.keys(randomEdits).filter((name) => !Object.hasOwn(polyglotEdits, name));
    const { merge, expectSame } = createTrial(target);
    const empty = { model: getEmptyModel(target), layout: emptyLayout };
    const base = edit(target, empty, { pick, steps: 50, beginning, names });
    const changed = edit(target, base, { pick, steps: 25, names });

    // The same change is merged from the left and from the right, as the two sides aren't treated
    // alike: ids of the right one may be replaced by those of the left one before they are
    // compared.
    for (const sides of [
      { left: changed, right: base },
      { left: base, right: changed },
    ]) {
      const { comparison, decisions } = atOnce(compareWithBase({ target, ...sides }, base));
      // What was deleted and added again under its name is the same object by now.
      const expected = sides.left === changed ? changed : comparison.right;
      expectSame('the only change', merge('one has changed', comparison, decisions), expected);
    }
  },
);

test.each(everyTarget)(
  'what two people did to a $link model is in the merged one where nothing is in conflict (seed $seed)',
  ({ target, seed }) => {
    const pick = createPicker(seed);
    const { compare, merge } = createTrial(target);
    const base = edit(target, { model: getEmptyModel(target), layout: emptyLayout }, { pick, steps: 50, beginning });
    const left = edit(target, base, { pick, steps: 4 });
    const right = edit(target, base, { pick, steps: 4 });
    const { comparison, decisions } = atOnce(compareWithBase({ target, left, right }, base));
    // Where the two have changed the same thing, there is no single right result, and the case
    // ends here without having checked a merge. Four edits on each side leave room for cases
    // without a conflict.
    if (comparison.differences.some(({ isConflict }) => isConflict)) return;

    const merged = merge('both have changed', comparison, decisions);
    // The sides are brought to common ids first, since rows are matched by id below. For each
    // side, the first comparison tells what it has changed since the base, and the second one what
    // the merged model has otherwise than that side. `findUndone` keeps the rows in which a change
    // of that side was lost. What the other side has brought in is no loss.
    const same = atOnce(findSameObjects({ target, left, right }, base));
    for (const side of [same.left, same.right]) {
      expect(listDifferences({ differences: findUndone(compare(same.base, side), compare(side, merged)) })).toEqual([]);
    }
  },
);

test.each(everyTarget)(
  'whichever side a person takes in a conflict, a $link model lacks only what that side has let go (seed $seed)',
  ({ target, seed }) => {
    const pick = createPicker(seed);
    const { merge } = createTrial(target);
    // Most of what hangs on fields is drawn first, and then the fields go elsewhere.
    const linking = ['draw a relationship', 'add a key', 'show a field in a view'].flatMap((name) => [
      name,
      name,
      name,
    ]);
    const moving = [
      'drag a field',
      'make a definition',
      'let an entity stand for one of another file',
      'edit a field in the pane',
      'add a key',
    ];
    const derive = 'derive, or update, from a polyglot model';
    // Cases with an odd seed start by deriving from a polyglot model, the others don't. The three
    // linking edits come three times each, nine steps in all, after the entities and fields that
    // they need. Whatever remains of the 40 steps is drawn at random.
    const first = [...(seed % 2 === 1 ? [derive] : []), ...beginning, 'add a view', ...linking];
    const empty = { model: getEmptyModel(target), layout: emptyLayout };
    const base = edit(target, empty, { pick, steps: 40, beginning: first });
    // Each version begins with two edits that put fields elsewhere, followed by four that are
    // drawn from all edits. Both start from the same base, so it may well be the same field that
    // goes to two places.
    const [left, undescribed] = [0, 1].map(() =>
      edit(target, base, { pick, steps: 6, beginning: [pick(moving), pick(moving)] }),
    ) as [Document, Document];
    // The right side gets its texts and fields with a view to what the left one has moved. That
    // brings about the case in which one person moves something and the other one writes in it,
    // which random edits alone would seldom hit.
    const right = describeMoved(left, undescribed);
    const { comparison, decisions } = atOnce(compareWithBase({ target, left, right }, base));
    const check = (name: string, decided: Decisions): void => {
      const { model } = merge(name, comparison, decided);
      // What is in neither of its places is asked about, and nothing is as long as nobody has decided.
      const lost = listLost(comparison, model);
      // This compares the map itself, not what is in it: the proposal, for which nobody has
      // decided anything yet, mustn't lose a thing. After a decision something may be lost, but
      // then it has to be in `lost`, and `findMissing` gets its ids so as not to count it again.
      if (decided === decisions) expect(lost, name).toEqual([]);
      const asked = collectIds(lost.map(({ item }) => item));
      expect(findMissing({ comparison, decisions: decided, merged: model, asked }), name).toEqual([]);
      // A field that was there twice in the base or on one side may stay so. What counts is a copy
      // that none of the three had, which the merge must have made itself.
      const doubled = listDoubled(model).filter((id) =>
        [base, left, right].every((version) => !listDoubled(version.model).includes(id)),
      );
      expect(doubled, name).toEqual([]);
    };
    // A decision on one row may bring others with it, so the dependents are decided right after
    // it, as a person would have them in the window. Without that step, the merge would get
    // combinations that the rows don't allow.
    const decide = (before: Decisions, row: ComparedRow, side: 'left' | 'right'): Decisions =>
      decideDependents(comparison, decideFor(before, [row], side), [row]);
    const conflicts = comparison.differences.filter(({ isConflict }) => isConflict);
    check('as proposed', decisions);
    for (const side of ['left', 'right'] as const) {
      // Each conflict is decided alone, on top of the proposal, and then all of them one after the
      // other on the same side. With three conflicts that makes nine merges: one as proposed, and
      // for each side three single ones and one for all.
      for (const row of conflicts) check(`${row.key} from the ${side}`, decide(decisions, row, side));
      check(
        `all from the ${side}`,
        conflicts.reduce((before, row) => decide(before, row, side), decisions),
      );
    }
  },
);

test.each(everyTarget)(
  'an object of a $link model that one person deletes and another one writes about is whole, or wholly gone (seed $seed)',
  ({ target, seed }) => {
    const pick = createPicker(seed);
    const { merge, expectSame } = createTrial(target);
    // Each side is read from a file, which may tell other fields of a view than the window had.
    const commit = (document: Document): Document => open(write(target, document));
    const linking = ['draw a relationship', 'add a key', 'show a field in a view', 'refer to a definition'];
    const first = [...beginning, 'add a view', 'make a definition', ...linking, ...linking, ...linking];
    const names = Object.keys(randomEdits).filter((name) => !Object.hasOwn(polyglotEdits, name));
    const empty = { model: getEmptyModel(target), layout: emptyLayout };
    const base = commit(withTexts(edit(target, empty, { pick, steps: 45, beginning: first, names })));
    if (base.model.views?.some(showsUnclearName)) return;
    const { objects, fields } = createChance(target, base.model, pick);
    const things = objects.filter(({ category }) => category !== 'decorativeSymbol');
    if (things.length === 0) return;
    const isContainer = (id: Id = ''): boolean => indexById(base.model.buckets).has(id);
    // The inner draw chooses between objects and fields, the outer one takes one of them. If all
    // were in one list, the many fields of a model would leave little chance for its objects.
    // Where there are no fields, their list is left out, as nothing could be drawn from it.
    const chosen = pick(pick([things, ...(fields.length > 0 ? [fields] : [])]));
    const item = { ...chosen, path: getReferenceRootPath(base.model, chosen.path) };
    // Others that go as well take their part of what both are in, such as a relationship.
    // Containers and definitions leave something of themselves in the model, and another one's may be in two places.
    // Without its collection, a view has the fields that only its query tells.
    const left = run(base, deleteItems([item])).model;
    const others = [...things, ...fields].filter(
      ({ path: [id = ''], path }) =>
        !item.path.includes(path.at(-1) ?? '') &&
        id !== item.path[0] &&
        id !== base.model.id &&
        !isContainer(id) &&
        indexById(base.model.views).get(id)?.viewOn !== item.path.at(-1) &&
        !isUsed(getItemByPath(base.model, path) as Definition | undefined) &&
        // A definition is still there, and what an object that has gone showed of it isn't.
        [1, path.length].every((length) => getItemByPath(left, path.slice(0, length))),
    );
    // At most one other thing goes as well, and none where the item belongs to a container. The
    // filter above has made sure that it is still there after the item was deleted alone, so that
    // it can be deleted separately in `kept`.
    const also = others.length > 0 && !isContainer(item.path[0]) ? [pick(others)] : [];
    const deleting = commit(run(base, deleteItems([item, ...also])));
    const describe = (each: object) => ({ ...each, description: 'Written there' }) as AnyItem;
    // Whoever deletes a definition leaves copies of it, with ids of their own.
    const isDescribed = also.length > 0 || item.path[0] === base.model.id || pick([true, false]);
    // The other person either describes the very item that is deleted, or writes check constraints
    // that name columns, possibly its own. The second way is open only where nothing else is
    // deleted and the item isn't part of the model's own definitions.
    const writing = isDescribed
      ? { ...base, model: changeItem(base.model, item, describe) }
      : withTexts(base, 'written there');
    // What has to come out if the item stays: the text that was written, and without the other
    // thing, whose deletion nobody disputes.
    const kept = commit(run(writing, deleteItems(also)));
    const [written, stays] = [commit(writing), kept].map(({ model }) => getItemByPath(model, item.path));
    // What a view shows comes back with it.
    if (!stays || (item.category === 'view' && !isEqual(stays, written))) return;
    // What has to come out if the item goes. A description goes with it, so that is simply the
    // document of whoever deleted it. Texts that stand elsewhere have to stay, so there the item
    // is deleted from the document that has them. `also` is empty in that case, as anything in it
    // makes `isDescribed` true.
    const without = isDescribed ? deleting : commit(run(writing, deleteItems([item])));

    for (const sides of [
      { left: writing, right: deleting },
      { left: deleting, right: writing },
    ]) {
      const { comparison, decisions } = atOnce(compareWithBase({ target, ...sides }, base));
      // Looks for the row of the item itself: one of its sides is missing, and its key is its
      // whole path, which sets it apart from other rows that end in the same id. Without such a
      // row there is nothing to decide, and this pair of sides is passed over.
      const row = comparison.differences.find(
        ({ key, path, left, right }) => path.at(-1) === item.path.at(-1) && key === path.join('/') && !(left && right),
      );
      const name = `${item.category} ${item.path.join('/')}`;
      if (!row) continue;
      // In a conflict, the proposal keeps what somebody has written in. Without one, the item has
      // to go, together with all that hung on it.
      expectSame(`${name} as proposed`, merge(name, comparison, decisions), row.isConflict ? kept : without);
      // The left comes up twice. Each round starts from the proposed decisions again, so the third
      // one has to give the same as the first; it would differ if a merge in between had changed
      // the comparison or the decisions. The side that still has the item in its row is the one
      // that brings it back.
      for (const side of ['left', 'right', 'left'] as const) {
        const decided = decideDependents(comparison, decideFor(decisions, [row], side), [row]);
        expectSame(`${name} from the ${side}`, merge(name, comparison, decided), row[side] ? kept : without);
      }
    }
  },
);

test.each(everyTarget)(
  'what one person shows in the diagram views of a $link model takes nothing from what another one rebuilds (seed $seed)',
  ({ target, seed }) => {
    const pick = createPicker(seed);
    const { merge, expectSame } = createTrial(target);
    const first = [...beginning, ...Array<string>(6).fill('draw a relationship'), 'add a key', 'add a diagram view'];
    const empty = { model: getEmptyModel(target), layout: emptyLayout };
    const base = edit(target, empty, { pick, steps: 50, beginning: first });
    // One person changes nothing but diagram views, and the other one moves fields and makes
    // definitions. So their work overlaps just where a view shows something that has been rebuilt.
    const shown = edit(target, base, { pick, steps: 3, names: ['choose what a diagram view shows'] });
    const rebuilt = edit(target, base, { pick, steps: 5, names: ['drag a field', 'make a definition'] });

    for (const sides of [
      { left: shown, right: rebuilt },
      { left: rebuilt, right: shown },
    ]) {
      const { comparison, decisions } = atOnce(compareWithBase({ target, ...sides }, base));
      const merged = merge('both have changed', comparison, decisions);
      // A note that no diagram shows any longer is gone.
      const { diagramViews = [], decorativeSymbols = [] } = shown.model;
      const { model, layout } = sides.left === rebuilt ? rebuilt : comparison.right;
      // The model and the layout are those of the person who rebuilt, with the diagram views and
      // notes of the other one put in. If the rebuilt version is on the right, it is taken from
      // the comparison, where its new objects may have got ids of the left side.
      const expected = { model: { ...model, diagramViews, decorativeSymbols }, layout };
      // Views get the fields that only their pipelines name by a merge, as when a file is opened.
      expectSame('rebuilt', merged, open(write(target, expected)));
    }
  },
);

test.each(everyTarget)(
  'what one person adds to a $link model follows what another one changes, as after an edit (seed $seed)',
  ({ target, seed }) => {
    const pick = createPicker(seed);
    const { compare, merge, expectSame } = createTrial(target);
    const empty = { model: getEmptyModel(target), layout: emptyLayout };
    const names = Object.keys(randomEdits).filter((name) => !Object.hasOwn(polyglotEdits, name));
    const base = edit(target, empty, { pick, steps: 30, beginning, names });
    const adding = ['draw a relationship', 'join two entities', 'add an entity'];
    const added = edit(target, base, { pick, steps: 10, names: adding });
    const isNew = ({ id }: RelationshipRecord): boolean => !indexById(base.model.relationships).has(id);
    // The keys that new relationships start from, as far as the base has them already. Those of an
    // entity that was added along with its relationship aren't there, and nobody working on the
    // base could have changed their type.
    const keys = (added.model.relationships ?? [])
      .filter(isNew)
      .flatMap(({ parentField }) => getFieldPaths(parentField))
      .filter((path) => isThere(base.model, path));
    /** What a document has made of the types of these keys. */
    const listTypes = (before: Document, after: Document) =>
      compare(before, after).differences.flatMap(({ item, properties }) =>
        keys.some((path) => path.at(-1) === item.id) ? properties.map((each) => [each.key, each.currentValue]) : [],
      );
    // One change of type for each such key, drawn from the types that the menu would allow, and
    // one change for each key on the level of a container. These are the edits whose effect has to
    // reach what the other person has added.
    const changes = [
      ...keys.map((path) => {
        const types = getTypeList({ target, model: base.model, path }).filter(({ isDisabled }) => !isDisabled);
        const field = getItemByPath(base.model, path);
        const owner = ownerOf({ category: isReference(field) ? 'referenceRoot' : 'field', path }, field ?? {});
        return chooseType({ owner, value: pick(types).value, choices: { types, definitions: [] } });
      }),
      ...(base.model.buckets ?? []).flatMap(({ id: bucketId }) =>
        getContainerLevelKeyConfig(target).map(({ fieldKeyword }) =>
          changeContainerKey({ bucketId, fieldKeyword: `${fieldKeyword}Name`, value: 'zone' }),
        ),
      ),
    ];
    for (const change of changes) {
      // The change is made on the base, as the second person does it, and on the document with the
      // additions, which is what has to come out. Doing the latter twice shows whether the change
      // gives the same each time. If it doesn't, no merge could be held against it.
      const [changed, both, again] = [base, added, added].map((each) => run(each, change)) as [
        Document,
        Document,
        Document,
      ];
      // New fields have other ids each time, and a type may have another length in a key, or be there already.
      if (compare(both, again).differences.length > 0) continue;
      // The change may also give the keys another type once there are relationships than it does
      // in the base. Then the two people haven't done the same thing, and the merged model can't
      // be expected to equal `both`.
      if (!isEqual(listTypes(base, changed), listTypes(added, both))) continue;
      for (const sides of [
        { left: added, right: changed },
        { left: changed, right: added },
      ]) {
        const { comparison, decisions } = atOnce(compareWithBase({ target, ...sides }, base));
        if (comparison.differences.some(({ isConflict }) => isConflict)) continue;
        expectSame('one after the other', merge('both have changed', comparison, decisions), both);
      }
    }
  },
);

test.each(everyTarget)(
  'what two people did alike to a $link model is there once, and they can go on with it (seed $seed)',
  ({ target, seed }) => {
    const pick = createPicker(seed);
    // Each note, diagram view and rectangle is somebody's own.
    const names = Object.keys(randomEdits).filter(
      (name) => !Object.hasOwn(polyglotEdits, name) && !/note|at a place|diagram view|run a command$/.test(name),
    );
    const { merge, expectSame } = createTrial(target);
    // Merges as proposed, and insists that there is no conflict at all: two people who did the
    // same mustn't be asked anything.
    const follow = (name: string, sides: Readonly<Record<'left' | 'right', Document>>, from: Document): Document => {
      const { comparison, decisions } = atOnce(compareWithBase({ target, ...sides }, from));
      expect(listDifferences({ differences: comparison.differences.filter((row) => row.isConflict) }), name).toEqual(
        [],
      );
      return merge(name, comparison, decisions);
    };
    const empty = { model: getEmptyModel(target), layout: emptyLayout };
    const base = edit(target, empty, { pick, steps: 30, beginning, names });
    const left = edit(target, base, { pick, steps: 12, beginning: beginning.slice(2, 5), names });
    // Stands for a second person who did all the same edits. What comes from the base keeps its
    // id, and whatever is new has another one than on the left, as it would if two people had
    // added it.
    const right = withOtherIds(left, collectIds(base.model));
    const merged = follow('the same work', { left, right }, base);
    expectSame('the same work', merged, left);

    const later = edit(target, right, { pick, steps: 4, names });
    // The merged model has the ids of the left side, and the second person goes on with those of
    // the right, which is the base this time. New objects have to find each other again under two
    // ids, or they would be there twice. Merging both ways must lead to the same number of
    // entities.
    const there = follow('merged again', { left: merged, right: later }, right);
    const back = follow('merged back', { left: later, right: merged }, right);
    expectSame('merged back', back, later);
    expect(there.model.collections).toHaveLength(back.model.collections?.length ?? 0);
  },
);

test.each(everyTarget)(
  'whoever merges a $link model, both have the same, also after what they do next (seed $seed)',
  ({ target, seed }) => {
    const pick = createPicker(seed);
    const names = Object.keys(randomEdits).filter((name) => !Object.hasOwn(polyglotEdits, name));
    const { merge, compare } = createTrial(target);
    // The pane writes a list of subclasses into the model that nothing reads, and leaves blocks with nothing in them.
    const withoutEmpty = (_key: string, value: unknown): unknown =>
      isRecord(value) && isBlank(omit(value, ['id', 'isActivated'])) ? undefined : value;
    // Going through JSON drops properties that are undefined. `withoutEmpty` is called from the
    // inside out, so a block that has nothing left but empty blocks is dropped as well. Sorted,
    // the ids of two models can be compared whatever their order is.
    const listIds = ({ model }: Document): readonly Id[] =>
      [...collectIds(JSON.parse(JSON.stringify(omit(model, ['subclassRelationships'])), withoutEmpty))].toSorted();
    /** Both merge, and decide alike. */
    const mergeBoth = (name: string, [ours, theirs]: readonly [Document, Document], from: Document): Document => {
      // `ours` is on the left in the first round and on the right in the second. As conflicts are
      // decided for `side`, both rounds take `ours`, so the two people decide alike though each
      // sees the other's work on the opposite side.
      const [one, other] = (['left', 'right'] as const).map((side) => {
        const sides = side === 'left' ? { left: ours, right: theirs } : { left: theirs, right: ours };
        const { comparison, decisions } = atOnce(compareWithBase({ target, ...sides }, from));
        const decided = comparison.differences
          .filter(({ isConflict }) => isConflict)
          .reduce((before, row) => decideDependents(comparison, decideFor(before, [row], side), [row]), decisions);
        const merged = merge(name, comparison, decided);
        expect(findMissing({ comparison, decisions: decided, merged: merged.model }), name).toEqual([]);
        return merged;
      }) as [Document, Document];
      // Equal names and properties aren't enough: if the two results had different ids for one
      // object, the next merge would have to guess again which belong together.
      expect(listIds(one), `${name}: ids`).toEqual(listIds(other));
      // Where both have moved siblings, another comparison may take others for the moved ones.
      const isOrder = ({ types }: ComparedRow): boolean => isEqual(types, ['moved']);
      // Rows that say nothing but that something has moved are passed over. One that has moved and
      // also differs in a property still counts.
      const differences = compare(one, other).differences.filter((row) => !isOrder(row));
      expect(listDifferences({ differences }), name).toEqual([]);
      return one;
    };
    const empty = { model: getEmptyModel(target), layout: emptyLayout };
    const base = edit(target, empty, { pick, steps: 30, beginning, names });
    // Both have this common work, but the right side has it under other ids. Two more edits on
    // each side then make them differ, so that equal objects have to be found among some that
    // aren't.
    const added = edit(target, base, { pick, steps: 8, beginning: beginning.slice(2, 5), names });
    const left = edit(target, added, { pick, steps: 2, names });
    const right = edit(target, withOtherIds(added, collectIds(base.model)), { pick, steps: 2, names });
    const merged = mergeBoth('the first merge', [left, right], base);

    // One goes on from the merged model, the other one still from before.
    for (const before of [left, right]) {
      // The base of the second merge is what one of them had before the first one, not the merged
      // model. One side has therefore taken in the work of the other person by now, while the
      // other side has gone on without it.
      const [later, there] = [merged, before].map((each) => edit(target, each, { pick, steps: 3, names }));
      mergeBoth('the second merge', [later!, there!], before);
    }
  },
);

/**
 * A query takes dots in a name for a path, and a dollar for an operator. Once the collection is deleted, such fields are
 * read as others.
 */
const showsUnclearName = (view: View): boolean =>
  Boolean(view.pipeline) &&
  [...indexFields(view).values()].some(({ field }) => /^\$|\./.test(getNameInDatabase(field)));

/** Expressions and queries name columns and tables, which no edit at random would write. */
const withTexts = ({ model, layout }: Document, mark = 'check'): Document => {
  const collections = model.collections?.map((entity) => {
    const names = entity.properties?.flatMap(({ code, name }) => code || name || []) ?? [];
    // One constraint for each name, which also names the next one, so that most expressions hang
    // on two columns. The names `a`, `b` and `c` give `"a" > 0 OR "b" > 0`, then `"b" > 0 OR "c" >
    // 0`, and for the last just `"c" > 0`. The ids come from the mark and the place, so another
    // mark adds constraints instead of repeating those that are there.
    const chkConstr = names.map((name, place) => ({
      id: getAssociatedId(`${mark} ${place}`, entity.id),
      chkConstrName: `${mark} ${place}`,
      constrExpression: [name, ...names.slice(place + 1, place + 2)].map((each) => `"${each}" > 0`).join(' OR '),
    }));
    return isReference(entity) || chkConstr.length === 0
      ? entity
      : { ...entity, chkConstr: [...listRows(entity.chkConstr), ...chkConstr] };
  });
  return { model: { ...model, ...(collections && { collections }) }, layout };
};

/**
 * Fields that stand elsewhere on the other side, or are a definition there, are described, and get another field. So do
 * entities that stand for a definition there.
 */
const describeMoved = (other: Document, { model, layout }: Document): Document => {
  // A field counts as moved if the other side has it, but not among the fields of the same parent.
  // One that the other side doesn't have at all stays as it is, and so does one in its old place,
  // unless it has become a reference there.
  const describe = (field: Field, { parent }: Required<Place>): Field => {
    const there = getItemById(other.model, field.id);
    const isMoved = there && !indexById(getItemById(other.model, parent.id)?.properties).has(field.id);
    const extended = isMoved || isReference(there) ? withAnother(field) : field;
    return isMoved ? { ...extended, description: 'Written there' } : extended;
  };
  const extend = (entity: Entity): Entity =>
    isReference(indexById(other.model.collections).get(entity.id)) ? withAnother(entity) : entity;
  const collections = model.collections?.map((entity) => mapFieldsBelow(extend(entity), describe));
  return { model: { ...model, ...(collections && { collections }) }, layout };
};

/**
 * Copies type and mode from a field that has a name and nothing in it, so that the new one suits
 * the target and its neighbours. Where there is no such field, the holder is returned unchanged.
 * The id is derived from that of the holder, and a holder can thus be extended just once.
 */
const withAnother = <Holder extends TreeItem>(holder: Holder): Holder => {
  const like = holder.properties?.find(({ name, type, properties }) => name && type !== 'reference' && !properties);
  if (!like) return holder;
  const added = { ...pick(like, ['type', 'mode']), id: getAssociatedId('added', holder.id), name: 'addedThere' };
  return { ...holder, properties: [...holder.properties!, added as Field] };
};

/** The fields of polyglot models of which a model has more than one copy, or a copy beside the field itself. */
const listDoubled = (model: Model): readonly Id[] => {
  // References are opened first, so that the fields of a definition count in every entity that
  // shows them. That alone is no doubling, since they have one id everywhere. With a field `f` and
  // another one `g` that has `movedFrom: f`, both are grouped under `f`, their ids differ, and `f`
  // is listed.
  const fields = (model.collections ?? []).flatMap((entity) => listFields(openReference(entity, model).item));
  const places = Map.groupBy(fields, ({ id, quorvelanMeta }) => quorvelanMeta?.movedFrom ?? id);
  return [...places].flatMap(([id, found]) => (found.some((each) => each.id !== found[0]?.id) ? id : []));
};

/** But for those of the shop that models derive from: they are words, which also stand for themselves. */
const withOtherIds = (document: Document, kept: ReadonlySet<Id> = new Set()): Document => {
  // The new id is derived from the old one, and it replaces it throughout the model and the
  // layout, so whatever referred to an object still does. Ids in `kept` stay, which is how two
  // versions go on sharing what their base had.
  const ids = [...collectIds(document.model)].filter((id) => id.includes('-') && !kept.has(id));
  return replaceIdsByMap(Object.fromEntries(ids.map((id) => [id, getAssociatedId('other', id)])), document);
};

/** What somebody has changed, and the merged model has otherwise. */
const findUndone = (changes: Comparison, after: Comparison): readonly ComparedRow[] => {
  const changed = Map.groupBy(changes.differences, identify);
  // The content of one definition stands in many entities, and may be new in one of them.
  const isAdded = ({ types, elsewhere }: ComparedRow): boolean => types.includes('added') && elsewhere === undefined;
  // The root of the path is part of the key, as one definition can be shown under several
  // entities. Below, a row counts as new if anything on its path was added under the same root,
  // such as a field in an added object.
  const added = new Set(changes.differences.flatMap((row) => (isAdded(row) ? `${row.path[0]} ${identify(row)}` : [])));
  return after.differences.filter((row) => {
    if (isTidied(after, row)) return false;
    const { types, path, category, item, elsewhere } = row;
    // Takes the last matching change under the same root. Under another root it is accepted only
    // if one of the two rows says that the object is elsewhere too, as with something that was
    // moved into a definition.
    const change = changed
      .get(identify(row))
      ?.findLast((each) => each.path[0] === path[0] || [each, row].some((either) => either.elsewhere !== undefined));
    const isNew = path.some((id) => added.has(`${path[0]} ${id}`));
    // The other side may have put it elsewhere, with what has changed in it.
    const isPutElsewhere = elsewhere !== undefined && types.includes('deleted');
    const moved = isPutElsewhere && after.differences.find((each) => isMovedTo(each, item.id))?.item;
    // For a field that was moved, the deleted row tells nothing of its content. So it is compared
    // with the field in its new place, and changes that got lost on the way still show.
    const properties = moved
      ? compareProperties({ target: after.target, category: 'field', left: item, right: moved })
      : row.properties;
    // A missing object is a loss if this side had added it, or had really modified it. If it had
    // left it alone, the other side was free to delete it. The next line is the reverse: something
    // that came back is a loss only if this side had deleted it.
    if (types.includes('deleted') && !moved) return isNew || (change && isModified(withoutConsequences(change)));
    if (types.includes('added')) return change?.types.includes('deleted');
    // The way to the same field may lead through another definition now.
    // Of what both have added under one name, one side may say nothing.
    const isSaid = ({ oldValue }: PropertyDifference): boolean => !isNew || !isBlank(oldValue);
    const isOther = (each: PropertyDifference): boolean =>
      leadsElsewhere(each) && !isSeparated(each) && isSaid(each) && !isSaidElsewhere(each, properties);
    const others = properties.filter(isOther);
    // Properties of relationships aren't held against the merge, as these follow the fields that
    // they join. Elsewhere a difference counts if the object is new, or if this side has changed
    // the same end of a property. A change by the other side to another property of the same
    // object is no loss.
    const ends = category === 'relationship' ? [] : others.flatMap(listEnds);
    const changedEnds = new Set(change?.properties.flatMap(listEnds));
    return ends.some((key) => isNew || changedEnds.has(key));
  });
};

const isMovedTo = ({ types, item }: ComparedRow, id: Id): boolean => types.includes('added') && item.id === id;

/** A reference has its words in a property of its own. */
const isSaidElsewhere = ({ keyword, oldValue }: PropertyDifference, others: readonly PropertyDifference[]): boolean => {
  const words = ['description', 'refDescription'];
  return (
    words.includes(keyword) && others.some((each) => words.includes(each.keyword) && each.currentValue === oldValue)
  );
};

/**
 * Whoever deletes a container leaves all others in the colours that they have shown so far, and a relationship of a model
 * that derives from another one now leads to the same fields on another way.
 */
const withoutConsequences = (row: ComparedRow): ComparedRow => ({
  ...row,
  properties: row.properties.filter(
    (each) => leadsElsewhere(each) && (each.key !== 'backgroundColor' || each.oldValue !== undefined),
  ),
});

/**
 * What no merge keeps as it was: copies of external definitions that nothing uses, references that lead nowhere, and the
 * way to the same field through another copy of its definition.
 */
const isTidied = ({ left, right }: Comparison, row: ComparedRow): boolean => {
  const { path, types, properties, right: present } = row;
  // Rows that are merely modified, and whose values all lead to the same first and last ids as
  // before, are taken for the same.
  if (isEqual(types, ['modified']) && !properties.some(leadsElsewhere)) return true;
  const blocks = [left, right].map(({ model }) => model.externalDefinitions);
  // The path of an external definition has its block in second place and the definition in third,
  // and anything deeper belongs to that definition. Either side may have a copy. Both must be
  // unused for the row to be passed over, and the check for length is needed since `every` is true
  // for an empty list.
  const copies = blocks.flatMap((block) =>
    block?.id === path[1] ? (indexById(block?.properties).get(path[2] ?? '') ?? []) : [],
  );
  const isLeftOver = copies.length > 0 && copies.every((definition) => !isUsed(definition));
  return isLeftOver || (isReference(present) && !isThere(right.model, present?.refIdPath ?? []));
};

/** Texts that somebody has written, and nobody has replaced by others. A sample goes with its type. */
const listSilenced = ({ differences }: Comparison): readonly string[] =>
  differences.flatMap(({ key, properties }) => {
    // Another type may rightly take the sample away, so samples are asked for just where the type
    // is the same.
    const texts = ['description', 'comments', ...(findTypeDifference(properties) ? [] : ['sample'])];
    // A reference has its words in a property of its own.
    const isKept = (keyword: string): boolean =>
      keyword === 'description' && properties.some((each) => each.keyword === 'refDescription' && each.currentValue);
    return properties.flatMap(({ keyword, currentValue }) =>
      texts.includes(keyword) && !currentValue && !isKept(keyword) ? `${key} ${keyword}` : [],
    );
  });

/** What a diagram view shows has the id of an object that stands elsewhere, too. */
const identify = ({ key, path, item }: ComparedRow): string => (path.length > 1 ? item.id : key);

/** Where both sides have given one name to different objects, one of these has a number behind it. */
const isSeparated = ({ key, oldValue, currentValue }: PropertyDifference): boolean => {
  // Takes an underscore and digits off the end of both names, so `total` and `total_2` are alike,
  // while `total` and `sum_2` aren't. Just the properties that hold a name are treated so; a
  // number behind any other value counts as a difference.
  const [before, after] = [oldValue, currentValue].map((value) => textOf(value)?.replace(/_\d+$/, ''));
  return /^(?:name|code|collectionName)$/.test(key) && before === after;
};

/**
 * Of each path of ids, the first and the last are kept. A path `[e, a, f]` that has become `[e, b,
 * f]` leads to the same field through another definition and isn't a difference, but `[g, a, f]`
 * is one.
 */
const leadsElsewhere = ({ oldValue, currentValue }: PropertyDifference): boolean => {
  const [before, after] = [oldValue, currentValue].map((value) =>
    mapIdPaths(value, (path) => [path[0]!, path.at(-1)!]),
  );
  return !isEqual(before, after);
};

const createTrial = (target: TargetConfigs) => {
  const compare = (left: Document, right: Document): Comparison => atOnce(compareModelObjects({ target, left, right }));
  return {
    compare,
    // The rows that `isTidied` lets pass are dropped, so this is equality as far as a merge can
    // keep it, and not of the raw documents.
    expectSame: (name: string, left: Document, right: Document): void => {
      const comparison = compare(left, right);
      const differences = comparison.differences.filter((row) => !isTidied(comparison, row));
      expect(listDifferences({ differences }), name).toEqual([]);
    },
    /** Whatever was decided, the model must be sound, and open as it is. */
    merge: (name: string, comparison: Comparison, decisions: Decisions): Document => {
      // The checks go from the model to its file: faults within the model and its layout, then the
      // schema, then a file that is written, opened and written again. Both texts have to be
      // equal, or opening would have changed something that the merge left undone. They are split
      // into lines so that a failure shows the lines that differ.
      const merged = atOnce(mergeModels(comparison, decisions));
      const faults = findFaults(merged.model, merged.layout, target);
      expect(faults, `${name}: ${faults[0]}`).toEqual([]);
      expect(findSchemaViolation(merged.model, target), name).toBeUndefined();
      const text = write(target, merged);
      expect(write(target, open(text)).split('\n'), `${name} opens without repairs`).toEqual(text.split('\n'));
      return merged;
    },
  };
};

/**
 * Makes a new store for one action and throws it away afterwards, so several actions can be tried
 * on the same document without seeing each other's effects. There are no services behind it, so it
 * suits actions that work on the document alone.
 */
const run = ({ model, layout }: Document, action: Thunk): Document => {
  const preloadedState = { targets, mainModel: model, layout };
  const store = createWindowStore({ services: {} as WindowServices, isChecked: true, preloadedState });
  store.dispatch(action);
  return getDocument(store.getState());
};

const edit = (
  target: TargetConfigs,
  { model, layout }: Document,
  {
    pick,
    steps,
    beginning: first = [],
    names = Object.keys(randomEdits),
  }: {
    readonly pick: ReturnType<typeof createPicker>;
    readonly steps: number;
    /**
     * Names of edits for the first steps, in this order. If there are more of them than steps, the
     * rest isn't used.
     */
    readonly beginning?: readonly string[];
    /**
     * What the steps after the beginning are drawn from. The names in `beginning` needn't be among
     * them.
     */
    readonly names?: readonly string[];
  },
): Document => {
  const preloadedState = { targets, mainModel: model, layout };
  const store = createWindowStore({ services: {} as WindowServices, isChecked: true, preloadedState });
  for (let step = 0; step < steps; step += 1) {
    // Nothing is drawn while the beginning lasts. With six steps and a beginning of two, the
    // picker chooses the last four edits.
    const name = first[step] ?? pick(names);
    // Read anew for each step, since an edit has to choose among the things that are there after
    // the one before it.
    const before = getDocument(store.getState());
    try {
      store.dispatch(randomEdits[name]!(createChance(target, before.model, pick)));
    } catch (error) {
      // An edit that finds nothing to work on is passed over, but its step is used up, so a
      // document may have had fewer edits than `steps` says. Any other error ends the test, with
      // the name of the edit as its message and the error itself as the cause.
      if (!(error instanceof NothingToPick)) throw new Error(name, { cause: error });
    }
  }
  return getDocument(store.getState());
};

/**
 * Views are brought up to date before they are written, so a document is compared in the state
 * that a file would have. The version is fixed, so two texts can't differ because of it.
 */
const write = (target: TargetConfigs, { model, layout }: Document): string =>
  prepareModelContentForSave({
    document: { model: updateViews({ target, model }), layout },
    target,
    applicationVersion: '6.3.0',
  });

const open = (text: string): Document => {
  const reading = readModelFile(text, targets);
  if (reading.kind !== 'document') throw new Error(reading.message);
  return reading.document;
};

/**
 * Reduces rows to what helps to read a failed test: the key, a name, and each property with its
 * value before and after. Tests compare this list with an empty one, so whatever is left in it
 * appears in the message.
 */
const listDifferences = ({ differences }: Pick<Comparison, 'differences'>) =>
  differences.map(({ key, types, properties, item }) => ({
    key,
    name: item.name ?? item.collectionName,
    types,
    properties: properties.map(({ keyword, oldValue, currentValue }) => [keyword, oldValue, currentValue]),
  }));
