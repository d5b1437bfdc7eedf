import { getText, type TextKey, type Wording } from '../../../config/texts/getText.ts';
import { hasError, isDimmed } from '../../../diagrams/scene/fieldRows.ts';
import { getOpenInNewTabName } from '../../editing/tabs/tabTexts.ts';
import type { DiagramTexts } from '../canvas/texts.ts';

/** The words around a diagram, as its target has them. */
export const createDiagramTexts = (target: Wording): DiagramTexts => {
  const count = (number: number, one: TextKey, many: TextKey): string =>
    `${number} ${getText(target, number === 1 ? one : many).toLowerCase()}`;

  return {
    diagram: getText(target, 'CENTRAL_PANE___TAB_DIAGRAM'),
    name: getText(target, 'PROPERTIES_PANE___NAME'),
    describeBox: ({ fields, relationships }) =>
      [
        count(fields, 'DOCUMENTATION___FIELD', 'DOCUMENTATION___FIELDS'),
        count(relationships, 'DOCUMENTATION___RELATIONSHIP', 'DOCUMENTATION___RELATIONSHIPS'),
      ].join(', '),
    describeHiddenRows: (hidden) => getText(target, 'COLLECTION_BOX___HIDDEN_ROWS', { count: hidden }),
    describeKind: (item) => {
      if (item.kind === 'container') return getText(target, 'DOCUMENTATION___BUCKET');
      const isRectangle = item.symbol.type === 'rectangle';
      return getText(
        target,
        isRectangle ? 'OBJECT___BROWSER_RECTANGLE_DEFAULT_NAME' : 'OBJECT___BROWSER_ANNOTATIONS_DEFAULT_NAME',
      );
    },
    describeRowState: (row) => {
      if (isDimmed(row)) {
        return getText(
          target,
          hasError(row) ? 'TOOLTIPS___ERD_DEACTIVATED_AND_INVALID' : 'TOOLTIPS___DEACTIVATED_ITEM',
        );
      }
      return hasError(row) ? getText(target, 'TOOLTIPS___ERD_VALIDATION_NOT_SATISFIED') : '';
    },
    describeButton: (button, { category }) => {
      if (button === 'open') return getOpenInNewTabName(target, category);
      return getText(target, button === 'addField' ? 'MAIN_MENU___ADD_ATTRIBUTE' : 'COLLECTION_BOX___COLOR_PICKER');
    },
  };
};
