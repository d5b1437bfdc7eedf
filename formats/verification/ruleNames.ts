import { capitalize } from '../../common/capitalize.ts';
import { findText } from '../../config/texts/getText.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Rule } from './rule.ts';

/** "Collection has a primary key". What a team calls its own rules stays as it is. */
export const getRuleName = (target: TargetConfigs, { ruleName, ...rule }: Rule): string =>
  'regularExpression' in rule ? ruleName : inWordsOf(target, ruleName);

/** The built-in rules and their groups speak of containers, entities and attributes: a person has schemas or columns. */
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
