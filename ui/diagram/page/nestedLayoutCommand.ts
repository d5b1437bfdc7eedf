/*
 * Builds a toolbar menu for choosing how nested entities are laid out. The list of layouts feeds
 * the menu items, and each item carries the action that changes to its layout.
 */
import { checkIfNestedLayoutChangeEnabled } from '../../../config/features/features.ts';
import { getTargetText } from '../../../config/texts/getText.ts';
import { getNestedLayout } from '../../../diagrams/layout/nesting.ts';
import { changeNestedLayout } from '../../editing/diagramViews/arrangeNested.ts';
import { isOnDiagram } from '../../frame/commands/selectedContext.ts';
import type { EditingCommand } from '../../frame/commands/toCommands.ts';
import { getTarget } from '../../store/targets.ts';

/**
 * The first part is the value that changeNestedLayout takes and that the tick is compared with;
 * the second is the key of the text.
 */
const layouts = [
  ['horizontal', 'TOOLBAR___NESTED_COLLECTIONS_LAYOUT_BELOW'],
  ['vertical', 'TOOLBAR___NESTED_COLLECTIONS_LAYOUT_RIGHT'],
  ['stacked', 'TOOLBAR___NESTED_COLLECTIONS_LAYOUT_STACKED'],
  ['stackedEmpty', 'TOOLBAR___NESTED_COLLECTIONS_LAYOUT_EMPTY_STACKED'],
] as const;

export const chooseNestedLayout: EditingCommand = {
  text: 'TOOLBAR___NESTED_COLLECTIONS_LAYOUT',
  offeredWhen: ({ target }) => checkIfNestedLayoutChangeEnabled(target),
  when: isOnDiagram,
  // The items are made from the current state, so the tick and the texts follow the layout and the
  // target.
  getItems: (state) =>
    layouts.map(([id, text]) => ({
      id,
      text: getTargetText(getTarget(state), text),
      isEnabled: true,
      isTicked: getNestedLayout(getTarget(state), state.layout) === id,
      run: changeNestedLayout(id),
    })),
  // The command itself does nothing, because the choice is made through its items.
  run: () => {},
};
