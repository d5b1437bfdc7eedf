/*
 * Plays random choices in the properties pane against random models. The first test fills in
 * numbers, then gives each tried control a store of its own, chooses another value, chooses the
 * former one again and compares the two models. The second keeps one store, puts random edits
 * between a choice and its return, and asks for a model without faults. Both get their controls
 * from `listControls`, and both draw from one picker made from the seed, so an added or removed
 * `pick` shifts what later ones give.
 */
import { expect, test } from 'vitest';
import { asInFile, mapValues } from '../common/records.ts';
import { getOptionValue } from '../config/descriptors/search.ts';
import { emptyLayout } from '../model/layout.ts';
import type { TreeItem } from '../model/field.ts';
import type { Model } from '../model/model.ts';
import { isRecord, omit } from '../model/objects.ts';
import { placeKeys } from '../model/propertyRoles.ts';
import type { SelectedItem } from '../model/selectedItem.ts';
import { getItem } from '../modelling/edits/itemAccess.ts';
import { getEmptyModel } from '../modelling/items/newEntities.ts';
import { typeOf } from '../modelling/fieldTypes/fieldTypes.ts';
import { getTypeList } from '../modelling/fieldTypes/typeMenu.ts';
import { chooseType } from '../ui/properties/chooseType.ts';
import { changeProperty } from '../ui/properties/editProperty.ts';
import { type Owner, readValue } from '../ui/properties/owner.ts';
import type { WindowServices } from '../ui/store/services.ts';
import { createWindowStore, type Thunk } from '../ui/store/store.ts';
import { type Chance, createChance, createPicker, NothingToPick } from './edits/chance.ts';
import {
  beginning,
  createRandomModel,
  editsWithinModel,
  listRandomCases,
  targetsOfRandomModels as targets,
} from './edits/createRandomModel.ts';
import { listProperties, randomEdits, showInPane } from './edits/randomEdits.ts';
import { findFaults } from './invariants.ts';

/**
 * `choose` takes the owner as an argument, so that one control can be used again after the model
 * has changed. `former` is the value read when the controls were listed, and choosing it is the
 * way back.
 */
interface Control {
  readonly name: string;
  readonly values: readonly unknown[];
  readonly former: unknown;
  readonly choose: (owner: Owner, value: unknown) => Thunk;
}

/** The controls of an item that offer a choice, its type among them, and up to three other values of each. */
const listControls = (chance: Chance, selected: SelectedItem): readonly Control[] => {
  const owner = showInPane(chance, selected);
  const controls = listProperties(chance, owner).flatMap((descriptor): readonly Control[] => {
    const { fieldType, fieldKeyword = '', options = [] } = descriptor;
    // These keys count as moves for objects, fields and the model, and are left out. Relationships
    // keep them.
    const isMove = [...placeKeys, 'viewOn'].includes(fieldKeyword) && selected.category !== 'relationship';
    // The whole keyword has to match, in upper or lower case: `childType` and `type` do, `subtype`
    // doesn't. The type of a field comes in again below, through `chooseType`.
    const isFollowed = /^(?:(?:child)?type|parentCardinality)$/i.test(fieldKeyword);
    if (
      isMove ||
      isFollowed ||
      !['checkbox', 'select', 'selecthashed'].includes(fieldType) ||
      /^(child)?type$/i.test(fieldKeyword)
    )
      return [];
    const former = readValue(owner, descriptor);
    // A checkbox has one other value. If nothing is stored, `former` is undefined and the other
    // value is true; the way back then writes undefined, not false.
    const values = fieldType === 'checkbox' ? [!former] : options.map(getOptionValue);
    const choose = (shown: Owner, value: unknown) => changeProperty({ owner: shown, descriptor, value });
    return [{ name: `${selected.category}.${fieldKeyword}`, values, former, choose }];
  });
  const types = selected.category === 'field' ? getTypeList({ ...chance, path: selected.path }) : [];
  const values = types.flatMap(({ value, isDisabled }) => (isDisabled ? [] : value));
  // For other items than fields the cast doesn't hold, but their `values` are empty, so the check
  // at the end drops this control.
  const former = typeOf(owner.values as TreeItem);
  const choices = { types, definitions: [] };
  const choose = (shown: Owner, value: unknown) => chooseType({ owner: shown, value: String(value), choices });
  // A type that isn't on offer, or is disabled, could not be chosen again, so there would be no
  // way back. Fields with several types are left out too.
  return values.includes(former) && !owner.values['multipleTypes']
    ? [...controls, { name: 'type', values, former, choose }]
    : controls;
};

/** Gives numbers other values than new items have. */
const fillIn = (chance: Chance): Model => {
  const { target, model: mainModel, pick, objects, fields } = chance;
  const preloadedState = { targets, mainModel, layout: emptyLayout };
  const { dispatch, getState } = createWindowStore({ services: {} as WindowServices, preloadedState });
  for (const selected of [...objects, ...fields]) {
    // Each item is shown from the current state, because the values dispatched for earlier items
    // have already replaced the model.
    const now = createChance(target, getState().mainModel, pick);
    const owner = showInPane(now, selected);
    for (const descriptor of listProperties(now, owner)) {
      const { fieldType, minValue = 0, maxValue = 40 } = descriptor;
      // With the defaults this is 17, and with a range of 1 to 10 it is 10. About half of the
      // draws leave the field alone, and so does a result of 0.
      const value = pick([undefined, Math.min(maxValue, minValue + 17)]);
      if (fieldType === 'numeric' && value) dispatch(changeProperty({ owner, descriptor, value }));
    }
  }
  return getState().mainModel;
};

/** What comes back after it had gone stands at the end of its list. Diagrams show it as something new. */
const sortById = (model: Model): unknown =>
  asInFile(
    mapValues(omit(model, ['diagramViews']), (value) =>
      Array.isArray(value) ? value.toSorted((one: Row, other: Row) => (one.id < other.id ? -1 : 1)) : value,
    ),
  );

interface Row {
  readonly id: string;
}

/** The first values that differ, with their paths. */
const compare = (one: unknown, other: unknown, path = ''): readonly string[] => {
  // A relationship follows its columns again where it has said something else of them. What leads here has no order.
  if (/\.(?:parentCardinality|definitionRefs|childRelationships)$/.test(path)) return [];
  // An empty control may be stored in several ways.
  const isNothing = (value: unknown): boolean =>
    !value || (typeof value === 'object' && Object.keys(value).length === 0);
  // By this rule undefined, false, 0, an empty text, {} and [] are all equal.
  if (one === other || (isNothing(one) && isNothing(other))) return [];
  if (!isRecord(one) && !Array.isArray(one)) return [`${path}: ${JSON.stringify(one)} → ${JSON.stringify(other)}`];
  // If a whole object has gone, each of its values that isn't empty is reported by its own path.
  const [was, now] = [one, other ?? {}] as unknown as readonly Readonly<Record<string, unknown>>[];
  // Keys of both sides are visited, so that what has been added is found as well as what was lost.
  // Lists are compared by position, which is why `sortById` has to come first.
  return [...new Set([was, now].flatMap((each) => Object.keys(each!)))].flatMap((key) =>
    compare(was![key], now![key], `${path}.${key}`),
  );
};

test.each(listRandomCases(2))(
  'a choice in a $link model that is taken back leaves no trace (seed $seed)',
  ({ target, seed }) => {
    const pick = createPicker(seed);
    const random = createRandomModel({ target, pick, names: editsWithinModel, steps: 100 });
    const mainModel = fillIn(createChance(target, random, pick));
    // The chance made for `fillIn` still holds the model without the numbers, so a new one is
    // needed here.
    const chance = createChance(target, mainModel, pick);
    const relationships = (mainModel.relationships ?? []).map(({ id }): SelectedItem => ({
      category: 'relationship',
      path: [id],
    }));
    let tried = 0;
    const traces: string[] = [];
    const items: readonly SelectedItem[] = [{ category: 'model', path: [] }, ...chance.objects, ...chance.fields];
    for (const selected of [...items, ...relationships]) {
      for (const { name, values, former, choose } of listControls(chance, selected)) {
        // The undefined leaves out some controls at random, and is the sole candidate where there
        // is no other value than the former.
        const value = pick([undefined, ...values.filter((each) => each !== former)]);
        if (value === undefined) continue;
        // A new store with the same model for each control keeps the traces of one from showing up
        // under the next.
        const { dispatch, getState } = createWindowStore({
          services: {} as WindowServices,
          preloadedState: { targets, mainModel, layout: emptyLayout },
        });
        // Reads the state at each call. The way back has to start from the item as the first
        // choice left it.
        const show = (): Owner => showInPane(createChance(target, getState().mainModel, pick), selected);
        dispatch(choose(show(), value));
        const { mainModel: changed } = getState();
        dispatch(choose(show(), former));
        // A relationship that wasn't possible to begin with can't become the same again.
        if ([changed, getState().mainModel].includes(mainModel) || getState().mainModel === changed) continue;
        // Counts the cases where both choices replaced the model object and the second didn't
        // bring back the very same object. Others have nothing to compare.
        tried += 1;
        const trace = compare(sortById(mainModel), sortById(getState().mainModel));
        if (trace.length > 0) traces.push(`${name} ${former} by way of ${value}: ${trace.slice(0, 4).join(', ')}`);
      }
    }
    // Without this, the test would pass if every choice were refused or skipped.
    expect(tried).toBeGreaterThan(0);
    expect(traces).toEqual([]);
  },
);

test.each(listRandomCases(2))(
  'a choice in a $link model can be taken back after other edits (seed $seed)',
  ({ target, seed }) => {
    const pick = createPicker(seed);
    const preloadedState = { targets, mainModel: getEmptyModel(target), layout: emptyLayout };
    const { dispatch, getState } = createWindowStore({ services: {} as WindowServices, preloadedState });
    const createNext = (): Chance => createChance(target, getState().mainModel, pick);
    // A random edit may find nothing to work on, for example no field in an empty model. That
    // counts as a step without effect, while other errors fail the test.
    const edit = (create: (chance: Chance) => Thunk<unknown>): void => {
      try {
        dispatch(create(createNext()));
      } catch (error) {
        if (!(error instanceof NothingToPick)) throw error;
      }
    };
    // The named edits come first, to give the empty model some content. The 40 empty names are
    // then replaced by random ones.
    for (const name of [...beginning, ...Array<string>(40).fill('')])
      edit(randomEdits[name || pick(editsWithinModel)]!);
    for (let round = 0; round < 20; round += 1) {
      const chance = createNext();
      const selected = pick([{ category: 'model', path: [] }, ...chance.objects, ...chance.fields] as const);
      const control = pick([undefined, ...listControls(chance, selected)]);
      if (!control) continue;
      // The owner is built when `edit` calls the inner function, so it shows the item as it is
      // after the edits in between, not as it was when the control was picked.
      const choose = (value: unknown) => () => control.choose(showInPane(createNext(), selected), value);
      edit(choose(pick([control.former, ...control.values])));
      for (let other = 0; other < 3; other += 1) edit(randomEdits[pick(editsWithinModel)]!);
      // The three edits may have deleted the item, and then there is nothing to choose for.
      if (!getItem(getState().mainModel, selected)) continue;
      edit(choose(control.former));
      const { mainModel, layout } = getState();
      // The models can't be compared as in the first test, because the other edits have rightly
      // changed them. What must hold is that the result has no faults.
      expect(findFaults(mainModel, layout, target), `Round ${round}, ${control.name}`).toEqual([]);
    }
  },
);
