/*
 * Updates a derived model from its polyglot models and reports the changes. Its work is done by
 * `updateModelFile`, which runs within the window.
 */
import { defineCommand } from '../defineCommand.ts';
import { errors } from '../errors.ts';
import { parseArray } from '../notations.ts';

export const command = defineCommand({
  description: 'Updates a model from the polyglot models that it derives from.',
  options: {
    model: { kind: 'path', isRequired: true, description: 'The file of the derived model.' },
    references: {
      kind: 'text',
      description: 'The names that its polyglot models have in it, with "," between them. Without it, all.',
    },
    selectedObjects: { kind: 'text', description: 'Not possible: only whole polyglot models are updated.' },
  },
  run: async ({ options, output, openWindow }) => {
    // The option is still declared so that using it gives an error of its own. A blank value
    // passes.
    if (options.selectedObjects?.trim()) {
      throw Object.assign(new Error(errors.SELECTED_OBJECTS_IS_REMOVED), { title: 'CLI Error' });
    }

    // Loaded only here, so that the help answers at once.
    const { updateModelFile } = await import('../../../ui/polyglot/byCommand.ts');
    const { countChanges } = await import('../../../ui/polyglot/sources.ts');
    // An empty list stands for all references.
    const changes = await (
      await openWindow()
    ).perform(updateModelFile(options.model, parseArray(options.references) ?? []));
    // There may be no changes object at all. Then there are no warnings and no counts, and only
    // the success is reported.
    for (const warning of [...(changes?.warnings ?? []), ...(changes?.metChanges ?? [])]) output.warn(warning);
    if (changes) output.report(countChanges(changes));
    output.report('Model updated successfully.');
  },
});
