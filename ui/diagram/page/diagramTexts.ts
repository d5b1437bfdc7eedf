/*
 * Supplies the canvas with its words, so that the canvas itself needs to know neither the target
 * nor the text keys. Each function looks up its text in the wording of the target given at
 * creation; for another target the texts have to be created anew.
 */
import { getTargetText, type TextKey, type Wording } from '../../../config/texts/getText.ts';
import { hasError, isDimmed } from '../../../diagrams/scene/fieldRows.ts';
import { getLostNames } from '../../../model/systemData.ts';
import { getOpenInNewTabName } from '../../editing/tabs/tabTexts.ts';
import type { DiagramTexts } from '../canvas/texts.ts';

/** The words around a diagram, as its target has them. */
export const createDiagramTexts = (target: Wording): DiagramTexts => {
  // Only 1 takes the singular. If the texts are 'Field' and 'Fields', 1 gives "1 field", and both
  // 0 and 2 give the plural, as in "0 fields".
  const count = (number: number, one: TextKey, many: TextKey): string =>
    `${number} ${getTargetText(target, number === 1 ? one : many).toLowerCase()}`;

  return {
    diagram: getTargetText(target, 'CENTRAL_PANE___TAB_DIAGRAM'),
    name: getTargetText(target, 'PROPERTIES_PANE___NAME'),
    describeBox: ({ fields, relationships }) =>
      [
        count(fields, 'DOCUMENTATION___FIELD', 'DOCUMENTATION___FIELDS'),
        count(relationships, 'DOCUMENTATION___RELATIONSHIP', 'DOCUMENTATION___RELATIONSHIPS'),
      ].join(', '),
    describeHiddenRows: (hidden) => getTargetText(target, 'COLLECTION_BOX___HIDDEN_ROWS', { count: hidden }),
    describeKind: (item) => {
      if (item.kind === 'container') return getTargetText(target, 'DOCUMENTATION___BUCKET');
      // A symbol that isn't a rectangle is named as an annotation, whatever its type.
      const isRectangle = item.symbol.type === 'rectangle';
      return getTargetText(
        target,
        isRectangle ? 'OBJECT___BROWSER_RECTANGLE_DEFAULT_NAME' : 'OBJECT___BROWSER_ANNOTATIONS_DEFAULT_NAME',
      );
    },
    describeBoxState: ({ item }) => {
      // No lost names join to an empty string, which counts as false below, so such a box has no
      // message.
      const names = getLostNames(item).join(', ');
      return names ? getTargetText(target, 'PROPERTIES_PANE___LOST_NAMES_ERROR', { names }) : '';
    },
    describeRowState: (row) => {
      // Dimmed is tested first because a row can be dimmed and invalid at once, and then needs the
      // text that says both. Tested the other way round, the dimming would go unmentioned.
      if (isDimmed(row)) {
        return getTargetText(
          target,
          hasError(row) ? 'TOOLTIPS___ERD_DEACTIVATED_AND_INVALID' : 'TOOLTIPS___DEACTIVATED_ITEM',
        );
      }
      return hasError(row) ? getTargetText(target, 'TOOLTIPS___ERD_VALIDATION_NOT_SATISFIED') : '';
    },
    describeConnection: (name) => getTargetText(target, 'COLLECTION_BOX___CONNECTING', { name }),
    // Whatever is neither 'open' nor 'addField' gets the text of the colour picker, so a further
    // button needs a case of its own.
    describeButton: (button, { category }) => {
      if (button === 'open') return getOpenInNewTabName(target, category);
      return getTargetText(
        target,
        button === 'addField' ? 'MAIN_MENU___ADD_ATTRIBUTE' : 'COLLECTION_BOX___COLOR_PICKER',
      );
    },
  };
};
