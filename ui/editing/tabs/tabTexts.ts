/*
 * Builds the names of the commands that open objects in tabs, from the texts of the target, so
 * that each target can use its own words for them. Some names are whole texts; others put a noun
 * into a common sentence through openNamed.
 */
import { findText, type Wording } from '../../../config/texts/getText.ts';
import type { ItemCategory } from '../../../model/itemKinds.ts';

/** What the command is called that opens one object in a tab. */
export const getOpenInNewTabName = (target: Wording, category: ItemCategory): string => {
  const openEntity = findText(target, 'CONTEXT_MENU___OPEN_COLLECTION_IN_NEW_TAB') ?? '';
  switch (category) {
    case 'graphConnection':
      return findText(target, 'CONTEXT_MENU___OPEN_RELATIONSHIP_IN_NEW_TAB') ?? openEntity;
    case 'diagramView':
      return findText(target, 'CONTEXT_MENU___OPEN_DIAGRAM_IN_NEW_TAB') ?? '';
    case 'view':
      return openNamed(target, lowerFirst(findText(target, 'DOCUMENTATION___VIEW') ?? 'view'));
    case 'field':
    case 'referenceRoot':
      return openNamed(target, findText(target, 'OBJECT___BROWSER_INTERNAL_DEFINITIONS') ?? '');
    default:
      return openEntity;
  }
};

/** The same for several selected boxes. */
export const getOpenEntitiesInNewTabName = (target: Wording, category: ItemCategory): string => {
  if (category === 'view') return openNamed(target, lowerFirst(findText(target, 'DOCUMENTATION___VIEWS') ?? 'views'));

  const entities = findText(target, 'MODAL_WINDOW___CONTAIN_COLLECTIONS');
  // Only a letter after a space or at the start is raised, so "table(s)" becomes "Table(s)" and
  // not "Table(S)". Without a plural text, the name for a single collection serves.
  return entities
    ? openNamed(
        target,
        entities.replace(/(?<=^|\s)\S/g, (letter) => letter.toUpperCase()),
      )
    : getOpenInNewTabName(target, 'collection');
};

const openNamed = (target: Wording, entity: string): string =>
  findText(target, 'CONTEXT_MENU___OPEN_IN_NEW_TAB', { entity }) ?? '';

/**
 * An empty text stays empty, as charAt gives an empty string there.
 */
const lowerFirst = (text: string): string => text.charAt(0).toLowerCase() + text.slice(1);
