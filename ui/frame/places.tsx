import type { ComponentType } from 'react';
import { checkStrictlyFeatureByPath } from '../../config/features/features.ts';
import type { BottomTab } from '../../config/target.ts';
import type { TextKey } from '../../config/texts/getText.ts';
import type { TabType } from '../store/tabObjects.ts';
import type { WindowState } from '../store/state.ts';
import { findTarget } from '../store/targets.ts';

/** The parts of the frame beside its middle. */
export type Place = 'objectBrowser' | 'propertiesPane' | 'bottomPanel';

/** One way to look at the object of a tab: its diagram, its schema, its script. */
export interface Page {
  readonly name: string;
  readonly text: TextKey;
  /** Lower ones stand first, and the first is shown until another is chosen. */
  readonly order: number;
  /** Whose page it is. */
  readonly of: readonly (TabType | 'model')[];
  readonly isVisible?: (state: WindowState) => boolean;
  readonly View: ComponentType;
}

const places = new Map<Place, ComponentType>();
const pages: Page[] = [];

/** A pane draws its bands and what is under them; its sheet, its width and whether it is shown are the frame's. */
export const registerPlace = (place: Place, View: ComponentType): void => {
  if (places.has(place)) throw new Error(`Two features fill the place "${place}"`);
  places.set(place, View);
};
export const findPlace = (place: Place): ComponentType | undefined => places.get(place);

export const registerPage = (page: Page): void => {
  if (findPage(page.name)) throw new Error(`Two pages are called "${page.name}"`);
  pages.push(page);
  pages.sort((left, right) => left.order - right.order);
};
export const findPage = (name: string): Page | undefined => pages.find((page) => page.name === name);

/** A target may name the pages that it wants to see first. */
export const getPages = (state: WindowState, type: TabType | 'model'): readonly Page[] => {
  const target = findTarget(state);
  const first = [(target && checkStrictlyFeatureByPath(target, 'tabsOrder')) ?? []].flat();
  const rankOf = ({ name }: Page): number => (first.includes(name) ? first.indexOf(name) : first.length);

  const offered = pages.filter(({ of, isVisible }) => of.includes(type) && (isVisible?.(state) ?? true));
  const tabs = type === 'diagramView' ? findViewTabs(state) : undefined;
  if (tabs)
    return tabs.flatMap(
      ({ tabKeyword, visible }) => (visible && offered.find(({ name }) => name === tabKeyword)) || [],
    );

  return offered.sort((left, right) => rankOf(left) - rankOf(right));
};

/** The target says which pages a diagram view has, and what they are called. */
export const findViewTabs = (state: WindowState): readonly BottomTab[] | undefined =>
  findTarget(state)?.centralPaneConfigJSON.dbLevel.tabsConfig?.diagramViewLevel;
