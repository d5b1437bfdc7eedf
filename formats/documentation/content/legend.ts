import { getIndexMarks } from '../../../diagrams/scene/indexMarks.ts';
import type { Block } from '../outline.ts';
import type { Scope } from './scope.ts';

/**
 * Explains the marks that nobody knows from other documents, if the model has any. It is a single line, since the
 * diagram needs the rest of the page.
 */
export const getLegend = ({ target, model, entities, views, say }: Scope): readonly Block[] => {
  const marks = [
    [model.relationships?.length, 'DOCUMENTATION___MARK_REFERENCED'],
    [entities.some((entity) => getIndexMarks(entity, target).size > 0), 'DOCUMENTATION___MARK_INDEX'],
    [model.definitions?.properties?.length || views.length, 'DOCUMENTATION___MARK_REFERENCE'],
  ] as const;
  const used = marks.flatMap(([isUsed, key]) => (isUsed ? [say(key)] : []));
  return used.length > 0 ? [{ kind: 'prose', markdown: used.join(' · ') }] : [];
};
