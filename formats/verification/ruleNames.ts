import { capitalize } from '../../common/capitalize.ts';
import { findText } from '../../config/texts/getText.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Rule } from './rule.ts';

/** "Collection has a primary key". The names of a team's own rules don't change. */
export const getRuleName = (target: TargetConfigs, { ruleName, ...rule }: Rule): string =>
  'regularExpression' in rule ? ruleName : inWordsOf(target, ruleName);

/**
 * Replaces containers, entities and attributes in the names of built-in rules and groups by the target's words, such as
 * schemas and columns.
 */
export const inWordsOf = (target: TargetConfigs, text: string): string =>
  text.replace(/\b(container|entity|attribute)(s?)\b(?! properties)/gi, (general, kind: string, plural: string) => {
    const own = findText(target, texts[kind.toLowerCase() as keyof typeof texts])?.toLowerCase();
    if (!own) return general;
    return (/^[A-Z]/.test(kind) ? capitalize(own) : own) + plural;
  });

const texts = {
  container: 'PROPERTIES_PANE___COLLECTION_BUCKET',
  entity: 'MODAL_WINDOW___CONTAIN_COLLECTION',
  attribute: 'DOCUMENTATION___FIELD',
} as const;
