import type { TargetConfigs } from '../../config/target.ts';
import { getText } from '../../config/texts/getText.ts';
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
  readonly after: Model;
  /** Diagram views that draw something otherwise. */
  readonly redrawn: ReadonlySet<Id>;
}

/** What a workbook has changed in a model. */
export const describeChanges = ({ target, before, after, redrawn }: ChangedModel): WorkbookChanges => {
  const names = getSheetNames(target);
  const changes = lists.map(([sheet, getItems]) => {
    const old = indexById(getItems(before));
    const isChanged = (item: TreeItem): boolean => old.get(item.id) !== item || redrawn.has(item.id);
    return { name: names[sheet], old, items: (getItems(after) ?? []).filter(isChanged) };
  });
  const counts = changes.flatMap(({ name, items }) =>
    items.length > 0 ? getText(target, 'IMPORT___COUNT', { name, count: items.length }) : [],
  );
  return {
    summary:
      counts.length > 0
        ? getText(target, 'IMPORT___IMPORTED', { counts: counts.join(', ') })
        : getText(target, 'EXCEL_IMPORT___LOG_MODEL_UPDATED'),
    details: changes.flatMap(({ name: entity, old, items }) =>
      items.map((item) =>
        getText(target, old.has(item.id) ? 'EXCEL_IMPORT___LOG_ENTITY_UPDATED' : 'EXCEL_IMPORT___LOG_ENTITY_CREATED', {
          entity,
          name: getObjectName(item),
        }),
      ),
    ),
  };
};

const lists: readonly (readonly [ModelSheet, (model: Model) => readonly TreeItem[] | undefined])[] = [
  ['containers', ({ buckets }) => buckets],
  ['entities', ({ collections }) => collections],
  ['views', ({ views }) => views],
  ['relationships', ({ relationships }) => relationships],
  ['definitions', ({ definitions }) => definitions?.properties],
  ['diagramViews', ({ diagramViews }) => diagramViews],
];
