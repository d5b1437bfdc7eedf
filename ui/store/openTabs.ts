import { createSelector } from 'reselect';
import type { Id } from '../../model/ids.ts';
import type { WindowState } from './state.ts';
import { findObject, type TabType } from './tabObjects.ts';

export interface TopTab {
  readonly id: Id;
  readonly type: TabType;
  readonly name: string;
  /** "schema", "diagram", … */
  readonly page: string;
}

export interface OpenTabs {
  readonly topTabs: readonly TopTab[];
  /** The tab in front; none while a page of the model is. */
  readonly shown?: TopTab;
  readonly modelPage: string;
}

type State = Pick<WindowState, 'centralPane' | 'mainModel'>;

/** The tabs of all objects that are there, under their present names. */
export const getOpenTabs: (state: State) => OpenTabs = createSelector(
  [
    ({ centralPane }: State) => centralPane,
    ({ mainModel }: State) => mainModel.collections,
    ({ mainModel }: State) => mainModel.views,
    ({ mainModel }: State) => mainModel.graphConnections,
    ({ mainModel }: State) => mainModel.diagramViews,
  ],
  ({ id: shownId, topTabs: ids, bottomTabs }, collections, views, graphConnections, diagramViews) => {
    const topTabs = ids.flatMap((id): readonly TopTab[] => {
      const object = findObject({ collections, views, graphConnections, diagramViews }, id);
      if (!object) return [];
      const page = bottomTabs.objects[id];
      return [{ id, ...object, page: isPageOf(object.type, page) ? page : firstPages[object.type] }];
    });
    const shown = topTabs.find(({ id }) => id === shownId);

    return { topTabs, modelPage: bottomTabs.model, ...(shown && { shown }) };
  },
);

/** Diagram views have no pages but diagrams, whatever was asked for or stored, and nothing else has those. */
export const isPageOf = (type: TabType, page: string | undefined): page is string =>
  page !== undefined && (type === 'diagramView') === (page === 'diagram' || page === 'graphdiagram');

const firstPages: Readonly<Record<TabType, string>> = {
  collection: 'schema',
  view: 'schema',
  graphConnection: 'schema',
  diagramView: 'diagram',
};

export interface ShownDiagram {
  /** The diagram view, when it is one and not the model's own diagram. */
  readonly diagramId?: Id;
  readonly isGraph: boolean;
}

/** The diagram in front, which commands work on; behind any other page, the model's. */
export const getShownDiagram = (state: State): ShownDiagram => {
  const { shown, modelPage } = getOpenTabs(state);

  return shown?.type === 'diagramView'
    ? { diagramId: shown.id, isGraph: shown.page === 'graphdiagram' }
    : { isGraph: modelPage === 'graphdiagram' };
};
