/*
 * Reads or changes the item that a selection stands for, with its category deciding where to look.
 * Items of flat lists are found by the first id of the path, while entities, definitions and
 * fields are reached by the whole path. Changes pass through helpers that deal with references, so
 * the callback gets the shown content rather than the bare reference.
 */
import { assertNever } from '../../common/assertNever.ts';
import type { AnyItem, Field } from '../../model/field.ts';
import type { IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { changeById } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { getItemByPath } from '../navigation.ts';
import { getReferenceRootPath } from '../owners.ts';
import { changeItemAt } from './changeItemAt.ts';
import { changeDerivedDefinition } from './derivedDefinitions.ts';
import { changeField, changeFields } from './fieldTree.ts';
import type { SelectedItem } from '../../model/selectedItem.ts';
import { changeShownItem } from './shownItems.ts';

/** The item that is selected. A selected definition below a reference means the reference. */
export const getItem = (model: Model, { category, path }: SelectedItem): AnyItem | undefined => {
  const [id = ''] = path;
  switch (category) {
    case 'model':
      return model;
    case 'relationship':
      return indexById(model.relationships).get(id);
    case 'diagramView':
      return indexById(model.diagramViews).get(id);
    default:
      return getItemByPath(model, getReferenceRootPath(model, path));
  }
};

/** The model with an item changed, wherever that belongs. Nothing changes when the item isn't there. */
export const changeItem = (
  model: Model,
  { category, path }: SelectedItem,
  change: (item: AnyItem) => AnyItem,
): Model => {
  const [id = ''] = path;
  const changeShown = (item: AnyItem): AnyItem => changeShownItem(model, item, change);
  const changeIn = (name: ListName): Model => {
    const list: readonly AnyItem[] = model[name] ?? [];
    const changed = changeById(list, id, changeShown);
    // An unchanged list returns the same model object, so callers can compare by identity, and a
    // model without this list doesn't gain an empty one.
    return changed === list ? model : { ...model, [name]: changed };
  };
  switch (category) {
    case 'model':
      return change(model) as Model;
    case 'bucket':
      return changeIn('buckets');
    case 'relationship':
      return changeIn('relationships');
    case 'diagramView':
      return changeIn('diagramViews');
    case 'decorativeSymbol':
      return changeIn('decorativeSymbols');
    case 'collection':
    case 'nestedCollection':
    case 'view':
    case 'graphConnection':
    case 'definitions':
      // A path of one id means a whole entity or view, which may show the content of a definition.
      // Longer paths hand the callback to changeItemAt as it is.
      return changeItemAt(model, path, path.length === 1 ? changeShown : change);
    case 'field':
    case 'patternField':
    case 'reference':
    case 'referenceRoot':
      return changeField(model, path, (field) =>
        changeDerivedDefinition(model, field, (shown) => change(shown) as Field),
      );
    default:
      // Unlike getItem, this switch has no fallback: a category added to the type fails to compile
      // here until it gets a case.
      return assertNever(category);
  }
};

/** Changes many fields in one pass over the model. */
export const changeFieldItems = (model: Model, changes: readonly ItemChange[]): Model =>
  changeFields(
    model,
    changes.map(({ path, change }) => ({
      path,
      // Each change resolves its definition against the model passed in, not against the result of
      // the changes before it.
      change: (field) => changeDerivedDefinition(model, field as Field, (shown) => change(shown) as Field),
    })),
  );

interface ItemChange {
  readonly path: IdPath;
  readonly change: (item: AnyItem) => AnyItem;
}

type ListName = 'buckets' | 'relationships' | 'diagramViews' | 'decorativeSymbols';
