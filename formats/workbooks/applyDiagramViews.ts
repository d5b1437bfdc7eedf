/*
 * Applies the rows of a sheet to the diagram views of a model, where a row stands for one object
 * on one view. Rows are first grouped by view; then existing views get their new names and
 * members, and the remaining groups become new views. Both passes record in a shared map which
 * view a row belongs to. That map is read last, to collect how boxes are to be drawn, which goes
 * to the shared state of the import instead of the views. If no view changes, the list of the
 * model itself is returned.
 */
import { getProperty } from '../../model/objects.ts';
import { isEqual } from '../../common/records.ts';
import { getTargetText } from '../../config/texts/getText.ts';
import type { DiagramView } from '../../model/diagramView.ts';
import type { TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { applyCells, noName } from './applying.ts';
import type { SheetStep } from './applySheet.ts';
import type { BoxChange } from './boxLooks.ts';
import type { ReadRow } from './readRows.ts';
import { wasWritten } from './writtenCells.ts';

/**
 * Applies the rows of diagram views, each of which names an object that a view shows. Everything else on a view stays,
 * such as annotations.
 */
export const applyDiagramViews = (step: SheetStep): readonly DiagramView[] | undefined => {
  const { applying, model, reader, rows } = step;
  const { diagramViews = [], collections, views } = model;
  // A row that a person has added names the view to which it belongs.
  const idsByName = new Map([...rows, ...diagramViews].flatMap(({ id, name }) => (id ? [[name, id]] : [])));
  // Rows with an id come first, so a group that has one starts with it, and a new view can claim
  // it. A typed row "Sales" without an id joins the group of the view with that name. If there is
  // none, the name itself is the key.
  const groups = Map.groupBy(
    rows.toSorted((one, other) => Number(!one.id) - Number(!other.id)),
    ({ id, name }) => id ?? idsByName.get(name) ?? name,
  );
  // Other ids among the entities of a view, such as those of annotations, must survive although no
  // row lists them.
  const isObject = (id: Id): boolean => indexById(collections).has(id) || indexById(views).has(id);
  const diagramIds = new Map<ReadRow, Id>();
  const assignDiagram = (own: readonly ReadRow[], id: Id): void => own.forEach((row) => diagramIds.set(row, id));

  const changed = diagramViews.map((view): DiagramView => {
    const own = groups.get(view.id) ?? [];
    // A view without any rows is left alone, not emptied or removed.
    if (own.length === 0) return view;
    assignDiagram(own, view.id);
    // All rows of a view repeat its name, and a person changes it in one of them.
    const row = own.map(withoutLook).find(({ changes }) => changes.length > 0);
    const renamed = row ? applyCells(step, view, row) : view;
    const present = view.entities ?? [];
    const listed = listMembers(step, own);
    // Objects that others have added since the workbook was written have no row, and removed ones still have one.
    const untouched = new Set(own.flatMap(({ hasTypedOwner, ownerId }) => (!hasTypedOwner && ownerId) || []));
    // Tells why a present object has no row. If its row was written, a person has deleted it, and
    // the object leaves the view. If it was never written, or was missing at the last import, it
    // stays.
    const isAdded = (ownerId: Id): boolean => {
      const place = { sheet: 'diagramViews', id: view.id, ownerId } as const;
      return !wasWritten(applying.writtenCells, place) || applying.lastImport?.wasMissing(place) === true;
    };
    // Say the view shows A, B and C, and the rows list A and D with owners that nobody typed. D
    // was removed from the view meanwhile and stays away. B was written but has no row now, so it
    // goes. C was not written, so it stays, which leaves A and C.
    const members = new Set([
      ...[...listed].filter((id) => !untouched.has(id) || present.includes(id)),
      ...present.filter(isAdded),
    ]);
    const isSame =
      present.filter(isObject).every((id) => members.has(id)) && [...members].every((id) => present.includes(id));
    if (isSame) return renamed;
    // Keeps the present order and puts new members at the end: A, note, B with the members A and C
    // becomes A, note, C.
    const kept = present.filter((id) => members.has(id) || !isObject(id));
    return { ...renamed, entities: [...new Set([...kept, ...members])] };
  });
  const added = [...groups].flatMap(([key, own]): readonly DiagramView[] => {
    const [first] = own;
    if (!first || indexById(diagramViews).has(key)) return [];
    // The view is still created, so that further faults in its rows can be found.
    if (!first.name) applying.faults.push({ place: reader.locate(first), message: noName(applying) });
    const entities = [...listMembers(step, own)];
    const containers = entities.map((id) => (indexById(collections).get(id) ?? indexById(views).get(id))?.bucketId);
    // Gathers the containers of the shown objects once each, leaving out ids that the model has no
    // container for.
    const buckets = [...new Set(containers.flatMap((id) => (indexById(model.buckets).has(id ?? '') && id) || []))];
    const view = { id: applying.claimId(first.id), name: first.name, entities, buckets };
    assignDiagram(own, view.id);
    for (const row of own) applying.createdIds.set(row, view.id);
    return [applyCells(step, view as TreeItem, withoutLook(first)) as DiagramView];
  });
  // Must follow both passes, since they fill the map from rows to views.
  applying.boxChanges.push(...readLooks(step, diagramIds));
  return added.length === 0 && changed.every((view, index) => view === diagramViews[index])
    ? model.diagramViews
    : [...changed, ...added];
};

/**
 * Collects the objects that the rows name. A typed name that fits no object gives a warning, but
 * an existing row that is just as it was written is passed over silently.
 */
const listMembers = ({ applying, reader }: SheetStep, rows: readonly ReadRow[]): ReadonlySet<Id> => {
  const members = new Set<Id>();
  for (const row of rows) {
    if (row.ownerId) members.add(row.ownerId);
    else if (row.ownerName && !(row.existing && row.isAsWritten)) {
      const message = getTargetText(applying.target, 'WORKBOOKS___NO_SUCH_OBJECT', { name: row.ownerName });
      applying.warnings.push({ place: reader.locate(row, reader.findColumn('entityName')), message });
    }
  }
  return members;
};

/**
 * Leaves out the columns that concern boxes, which readLooks handles separately.
 */
const withoutLook = (row: ReadRow): ReadRow => ({
  ...row,
  changes: row.changes.filter(({ column }) => !column.isOfBox),
});

/** Reads how the boxes are to be drawn. Some of them don't exist yet. */
const readLooks = (step: SheetStep, diagramIds: ReadonlyMap<ReadRow, Id>): readonly BoxChange[] => {
  const { applying, reader } = step;
  const known = new Map<string, { readonly row: number; readonly value: unknown }>();
  return [...diagramIds].flatMap(([row, diagramId]): readonly BoxChange[] => {
    const { ownerId: id, existing, number } = row;
    const changes = row.changes.filter(({ column }) => column.isOfBox);
    if (!id || changes.length === 0) return [];

    const changed = applyCells<TreeItem>(step, { ...existing?.look, id }, { ...row, changes });
    const look = changes.map((change) => {
      const { keyword } = change.column;
      const value = getProperty(changed, keyword);
      // A colour may differ between views, so its key includes the view. Other properties count
      // for the object on all views: two rows that give it different values for one are a fault.
      const key = keyword === 'color' ? `${diagramId}/${id}/color` : `${id}/${keyword}`;
      const other = known.get(key);
      if (other && !isEqual(other.value, value)) {
        const message = getTargetText(applying.target, 'WORKBOOKS___TWO_LOOKS', { row: other.row });
        applying.faults.push({ place: reader.locate(row, change), message });
      }
      known.set(key, { row: number, value });
      return [keyword, value] as const;
    });
    return [{ diagramId, id, look: Object.fromEntries(look) }];
  });
};
