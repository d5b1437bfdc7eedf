import { rememberLast } from '../../../common/memoize.ts';
import { checkFeature } from '../../../config/features/features.ts';
import type { TreeItem } from '../../../model/field.ts';
import type { Id, IdPath } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import type { Model } from '../../../model/model.ts';
import { getOpenTabs } from '../../store/openTabs.ts';
import type { WindowState } from '../../store/state.ts';
import { getTarget } from '../../store/targets.ts';
import { collapseData } from '../rows/collapsing.ts';
import { prepareEntity } from '../rows/entityBranches.ts';
import { getFieldBranches } from '../rows/fieldBranches.ts';
import { growRows } from '../rows/growRows.ts';
import { createRowList, listRows, toPiece, type RowList } from '../rows/rowList.ts';
import { getCollapsedNodes } from '../shownRows.ts';

/** All fields that the page in front is about. What is collapsed in the object browser is so here, too. */
export const getSchemaRows = (state: WindowState): RowList =>
  collapse(getUnfoldedSchemaRows(state), getCollapsedNodes(state));

export const getUnfoldedSchemaRows = (state: WindowState): RowList => {
  const { sortPrimaryKeysToTop } = state.options.general;
  const holder = getSchemaHolder(state);
  return holder ? growFields(state.mainModel, holder.item, holder.path.join(), sortPrimaryKeysToTop) : noRows;
};

const noRows = createRowList([]);

export interface SchemaHolder {
  readonly item: TreeItem;
  readonly path: IdPath;
}

/** What holds the fields: the object whose tab is in front, its definitions, or those of the model. */
export const getSchemaHolder = (state: WindowState): SchemaHolder | undefined => {
  const { mainModel: model } = state;
  const { shown } = getOpenTabs(state);
  const holder = shown ? findHolder(model, shown.id) : { item: model, path: [model.id] };
  if (shown?.page === 'schema') return holder;

  const definitions = holder?.item.definitions;
  return definitions && holder && { item: definitions, path: [holder.path[0] ?? '', definitions.id] };
};

const collapse = rememberLast(collapseData);

const growFields = rememberLast((model: Model, item: TreeItem, ids: string, sortPrimaryKeysToTop: boolean): RowList => {
  const path = ids.split(',');
  const grown = growRows({
    category: 'root',
    item,
    path,
    getChildren: () => getFieldBranches({ model, holder: item, path, sortPrimaryKeysToTop }),
  });
  // The object itself is the tab.
  const fields = listRows(grown).slice(1);
  return createRowList([toPiece(fields.map((row) => ({ ...row, lines: row.lines.slice(1) })))]);
});

const findHolder = (model: Model, id: Id): SchemaHolder | undefined => {
  const entity = indexById(model.collections).get(id);
  if (entity) return prepareEntity(model, entity);

  const item = indexById(model.views).get(id) ?? indexById(model.graphConnections).get(id);
  return item && { item, path: [id] };
};

/** The page of the model's definitions is offered once there are some. Whoever asks for it before sees how to begin. */
export const hasModelDefinitions = (state: WindowState): boolean =>
  Boolean(state.mainModel.definitions?.properties?.length) || getOpenTabs(state).modelPage === 'modeldefinitions';

/** An entity has no row in the object browser where its first definition could be added, so it always has the page. */
export const canHaveInternalDefinitions = (state: WindowState): boolean =>
  !checkFeature(getTarget(state), 'disableDefinitions.internal');
