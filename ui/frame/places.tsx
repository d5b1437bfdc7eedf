import type { ComponentType } from 'react';
import type { TextKey } from '../../config/texts/getText.ts';
import type { TabType } from '../store/openTabs.ts';
import type { WindowState } from '../store/state.ts';

/** The parts of the frame beside its middle. */
export type Place = 'objectBrowser' | 'propertiesPane' | 'bottomPanel';

/** One way to look at the object of a tab: its diagram, its schema, its script. */
export interface Page {
  readonly name: string;
  readonly text: TextKey;
  /** Whose page it is. */
  readonly of: readonly (TabType | 'model')[];
  readonly isVisible?: (state: WindowState) => boolean;
  readonly View: ComponentType;
}

const places = new Map<Place, ComponentType>();
const pages: Page[] = [];

/** A pane draws its bands and what is under them; its sheet, its width and whether it is shown are the frame's. */
export const registerPlace = (place: Place, View: ComponentType): void => void places.set(place, View);
export const findPlace = (place: Place): ComponentType | undefined => places.get(place);

/** Pages stand in the order in which they are registered. */
export const registerPage = (page: Page): void => void pages.push(page);
export const findPage = (name: string): Page | undefined => pages.find((page) => page.name === name);

export const getPages = (state: WindowState, type: TabType | 'model'): readonly Page[] =>
  pages.filter(({ of, isVisible }) => of.includes(type) && (isVisible?.(state) ?? true));
