/*
 * Puts the result of a workbook import into words. One function lists how many items of the main
 * kinds were found, without looking at any change. The other compares the model before and after,
 * list by list, and builds both a summary with counts and detail lines from the same changed
 * items. Changed diagram views get further lines for the entities they show. Items that are gone
 * from the new model are not mentioned, since only its own lists are walked.
 */
import type { TargetConfigs } from '../../config/target.ts';
import { getTargetText, type TextKey } from '../../config/texts/getText.ts';
import type { DiagramView } from '../../model/diagramView.ts';
import type { TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { getObjectName } from '../../modelling/labels/objectName.ts';
import { getSheetNames, type ModelSheet } from './sheetNames.ts';

export interface WorkbookChanges {
  /** "Imported. Tables: 3, Relationships: 1" */
  readonly summary: string;
  /** One line for each object. */
  readonly details: readonly string[];
}

interface ChangedModel {
  readonly target: TargetConfigs;
  readonly before: Model;
  /**
   * Has to share the objects of unchanged items with `before`, as changes are found by comparing
   * references.
   */
  readonly after: Model;
  /** Diagram views whose drawing has changed. */
  readonly redrawn: ReadonlySet<Id>;
}

/** Describes the content of a workbook, whether or not it changes the model. */
export const describeFound = (target: TargetConfigs, found: ReadonlyMap<ModelSheet, number>): string => {
  const lines = foundKinds.map(([sheet, type]) =>
    getTargetText(target, 'EXCEL_IMPORT___LOG_FOUND_ITEM', {
      count: found.get(sheet) ?? 0,
      type: nameKind(target, type).toLowerCase(),
    }),
  );
  // Nothing is put between the lines, so any break has to come from the texts themselves.
  return [getTargetText(target, 'EXCEL_IMPORT___LOG_FOUND_ITEMS'), ...lines].join('');
};

/**
 * Each of these gets a line even if its count is 0. Definitions are not among them, though their
 * changes are described below.
 */
const foundKinds = [
  ['containers', 'DOCUMENTATION___BUCKET'],
  ['entities', 'DOCUMENTATION___COLLECTION'],
  ['views', 'DOCUMENTATION___VIEW'],
  ['relationships', 'DOCUMENTATION___RELATIONSHIP'],
  ['diagramViews', 'DOCUMENTATION___ER_DIAGRAM_VIEW'],
] as const satisfies readonly (readonly [ModelSheet, TextKey])[];

/** Most targets have no special word for views. */
const nameKind = (target: TargetConfigs, kind: TextKey): string =>
  getTargetText(target, kind) || getTargetText(target, 'DOCUMENTATION___VIEW_KIND');

/** What a workbook has changed in a model. */
export const describeChanges = ({ target, before, after, redrawn }: ChangedModel): WorkbookChanges => {
  const names = getSheetNames(target);
  const changes = lists.map(([sheet, kind, getItems]) => {
    const old = indexById(getItems(before));
    // A new item has no old counterpart, so it differs as well. An equal but rebuilt object counts
    // as changed. A view whose drawing alone has changed may still be the same object, which is
    // why `redrawn` is asked too.
    const isChanged = (item: TreeItem): boolean => old.get(item.id) !== item || redrawn.has(item.id);
    return { name: names[sheet], kind: nameKind(target, kind), old, items: (getItems(after) ?? []).filter(isChanged) };
  });
  // Kinds without changes are left out, and if none is left, the summary falls back to a general
  // text.
  const counts = changes.flatMap(({ name, items }) =>
    items.length > 0 ? getTargetText(target, 'IMPORT___COUNT', { name, count: items.length }) : [],
  );
  return {
    summary:
      counts.length > 0
        ? getTargetText(target, 'IMPORT___IMPORTED', { counts: counts.join(', ') })
        : getTargetText(target, 'EXCEL_IMPORT___LOG_MODEL_UPDATED'),
    details: changes.flatMap(({ kind, old, items }) =>
      items.flatMap((item, index) => {
        // Counts only the changed items of this kind: the second of three changed ones gets
        // "(2/3)", however many the model has.
        const entity = `${kind} (${index + 1}/${items.length})`;
        const key = old.has(item.id) ? 'EXCEL_IMPORT___LOG_ENTITY_UPDATED' : 'EXCEL_IMPORT___LOG_ENTITY_CREATED';
        return [
          getTargetText(target, key, { entity, name: getObjectName(item) }),
          ...describeMembers({ target, model: after, view: item, label: entity, before: old.get(item.id) }),
        ];
      }),
    ),
  };
};

interface ChangedView {
  readonly target: TargetConfigs;
  readonly model: Model;
  /** The diagram view that shows the item, if there is one. */
  readonly view: TreeItem;
  /** "ER Diagram View (1/3)" */
  readonly label: string;
  readonly before: TreeItem | undefined;
}

const describeMembers = ({ target, model, view, label, before }: ChangedView): readonly string[] => {
  // Called for items of every kind, but only diagram views have members to list.
  if (!indexById(model.diagramViews).has(view.id)) return [];
  // A new view has no earlier state, so the set is empty and all its entities count as added.
  const shown = new Set((before as DiagramView | undefined)?.entities);
  const lists: readonly (readonly [TextKey, readonly TreeItem[] | undefined])[] = [
    ['DOCUMENTATION___COLLECTION', model.collections],
    ['DOCUMENTATION___VIEW', model.views],
  ];
  return ((view as DiagramView).entities ?? []).flatMap((id) =>
    lists.flatMap(([kind, list]) => {
      // An id is looked up in both lists, as a diagram can show collections and views. One found
      // in neither gives no line.
      const object = indexById(list).get(id);
      if (!object) return [];
      // "Updated" means that the view showed the entity before, not that the entity itself has
      // changed.
      const key = `EXCEL_IMPORT___LOG_DIAGRAM_VIEW_ENTITY_${shown.has(id) ? 'UPDATED' : 'ADDED'}` as const;
      const names = { diagramName: getObjectName(view), name: getObjectName(object) };
      return `\t${getTargetText(target, key, { ...names, diagramViewsLabel: label, entity: nameKind(target, kind) })}`;
    }),
  );
};

/**
 * The order here is that of the counts in the summary and of the details.
 */
const lists: readonly (readonly [ModelSheet, TextKey, (model: Model) => readonly TreeItem[] | undefined])[] = [
  ['containers', 'DOCUMENTATION___BUCKET', ({ buckets }) => buckets],
  ['entities', 'DOCUMENTATION___COLLECTION', ({ collections }) => collections],
  ['views', 'DOCUMENTATION___VIEW', ({ views }) => views],
  ['relationships', 'DOCUMENTATION___RELATIONSHIP', ({ relationships }) => relationships],
  ['definitions', 'DOCUMENTATION___DEFINITION', ({ definitions }) => definitions?.properties],
  ['diagramViews', 'DOCUMENTATION___ER_DIAGRAM_VIEW', ({ diagramViews }) => diagramViews],
];
