import { checkFeature } from '../../config/features/features.ts';
import type { ScriptLevel } from '../../config/registry/scriptKind.ts';
import { getKind, getLevels, listFormats, listTargetKinds } from '../../formats/scripts/kinds.ts';
import type { Id } from '../../model/ids.ts';
import { findInLists, indexById } from '../../model/indexById.ts';
import type { View } from '../../model/view.ts';
import type { Entity } from '../../model/entity.ts';
import { getOpenTabs } from '../store/openTabs.ts';
import { createSlice } from '../store/slice.ts';
import type { WindowState } from '../store/state.ts';
import { getTarget } from '../store/targets.ts';

/** The target's own scripts, and the DDL that the application writes for it. */
export type ScriptPage = 'forward_engineering' | 'ddl';

/** What a panel shows. */
export interface Panel {
  /** Tells it from the panels of other tabs and pages. */
  readonly key: string;
  readonly kindKey: string;
  readonly format: string | undefined;
  readonly level: ScriptLevel;
  readonly isUpdate: boolean;
  /** The id of the entity, the view or the container. */
  readonly id: Id | undefined;
  readonly additionalOptions: Readonly<Record<string, boolean>>;
}

export type PanelChoice = Partial<Omit<Panel, 'key' | 'id'>> & { readonly isSplit?: boolean };

declare module '../store/state.ts' {
  interface WindowState {
    readonly scriptPanels: Readonly<Record<string, PanelChoice>>;
  }
}

/** Each panel remembers what was chosen in it. */
const scriptPanels = createSlice(
  'scriptPanels',
  {},
  {
    scriptPanelChanged: (panels, { key, ...choice }: PanelChoice & { readonly key: string }) => ({
      ...panels,
      [key]: { ...panels[key], ...choice },
    }),
  },
);

export const { scriptPanelChanged } = scriptPanels.actions;

const noOptions = {};

/** Nothing where the tab in front has no such script. */
export const getPanel = (state: WindowState, page: ScriptPage): Panel | undefined => {
  const { shown } = getOpenTabs(state);
  const key = `${page} ${shown?.id ?? state.mainModel.id}`;
  const chosen = state.scriptPanels[key] ?? {};
  const kindKey = choose(listPanelKinds(state, page), chosen.kindKey);
  const level = kindKey && choose(listPanelLevels(state, kindKey), chosen.level);
  if (!kindKey || !level) return undefined;

  const kind = getKind({ target: getTarget(state), kindKey });
  const formats = listFormats(kind).map(({ keyword }) => keyword);
  const ids = { entity: shown?.id, container: getShownContainerId(state), model: undefined };
  return {
    key,
    kindKey,
    level,
    id: ids[level],
    format: choose(formats, chosen.format),
    isUpdate: state.mainModel.compMode === true || (kind.hasUpdateScript === true && chosen.isUpdate === true),
    additionalOptions: chosen.additionalOptions ?? noOptions,
  };
};

/** Nothing where the panel has no second view. */
export const isPanelSplit = (state: WindowState, { key, kindKey, level }: Panel): boolean | undefined => {
  const { splitView } = getKind({ target: getTarget(state), kindKey });
  if (level !== 'model' || !(splitView?.swaggerUIView || splitView?.byAdditionalOptions?.length)) return undefined;

  return state.scriptPanels[key]?.isSplit ?? splitView.openedByDefault === true;
};

const choose = <Value>(values: readonly Value[], wanted: Value | undefined): Value | undefined =>
  values.find((value) => value === wanted) ?? values[0];

export const listPanelKinds = (state: WindowState, page: ScriptPage): readonly string[] => {
  const kinds = listTargetKinds(getTarget(state)).filter((kindKey) => listPanelLevels(state, kindKey).length > 0);
  const own = kinds.filter((kindKey) => kindKey !== 'DdlScript');
  if (page !== 'ddl') return own;
  return own.some((kindKey) => hasSameDdl(state, kindKey)) ? [] : kinds.filter((kindKey) => !own.includes(kindKey));
};

/** The target's own page has the text of the DDL page already, at each of its levels. */
const hasSameDdl = (state: WindowState, kindKey: string): boolean => {
  const target = getTarget(state);
  const { ddlType } = getKind({ target, kindKey: 'DdlScript' });
  const levels = listPanelLevels(state, kindKey);
  return (
    listFormats(getKind({ target, kindKey })).some((format) => format.type === 'ddl' && format.ddlType === ddlType) &&
    listPanelLevels(state, 'DdlScript').every((level) => levels.includes(level))
  );
};

/** A tab shows its own object first, or else the container. */
export const listPanelLevels = (state: WindowState, kindKey: string): readonly ScriptLevel[] => {
  const { shown } = getOpenTabs(state);
  const kind = getKind({ target: getTarget(state), kindKey });
  if (shown?.type === 'view' && kind.views === false) return [];

  const fitting: readonly ScriptLevel[] = shown ? ['entity', 'container'] : ['model', 'container'];
  return fitting.filter((level) => getLevels(kind).includes(level));
};

/** The container of the tab's object; in the model's tab, the container of what is selected, or else the first. */
const getShownContainerId = (state: WindowState): Id | undefined => {
  const { buckets, collections, views, relationships } = state.mainModel;
  const findContainerId = (id = '') => findInLists<Entity | View>([collections, views], id)?.bucketId || undefined;
  const { shown } = getOpenTabs(state);
  if (shown) return findContainerId(shown.id);

  const { category, path } = state.selection.selectedObject;
  if (category === 'bucket') return path[0];

  const hasOwnContainer = checkFeature(getTarget(state), 'relationships.connectOnEntityLevel');
  const relationship = hasOwnContainer ? indexById(relationships).get(path[0] ?? '') : undefined;
  return relationship?.bucketId || findContainerId(path[0]) || buckets?.[0]?.id;
};
