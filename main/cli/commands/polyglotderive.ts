/*
 * Derives a model from one or more polyglot models and says what that changed. The paths are
 * checked before the window opens, but the target only after it, because the known targets are
 * part of the window's state. The derivation itself is done by `deriveModelFile` within the
 * window, and its result supplies both the warnings and the final report.
 */
import { validateModelFile, validateTarget, validateTargetVersion } from '../checks.ts';
import { defineCommand } from '../defineCommand.ts';
import { parseSelectedObjects, resolveCliPath } from '../notations.ts';

export const command = defineCommand({
  description: 'Derives a model of a target from polyglot models.',
  options: {
    target: { kind: 'text', isRequired: true, description: 'The target of the derived model.' },
    polyglotModels: {
      kind: 'text',
      isRequired: true,
      description: 'The files of the polyglot models, with ";" between them.',
    },
    targetModel: {
      kind: 'path',
      isRequired: true,
      description: 'The file of the derived model. If it exists, it is added to.',
    },
    pathType: {
      kind: 'text',
      choices: ['absolute', 'relative'],
      description: 'With relative, the derived model names the polyglot ones by their places beside it.',
    },
    apiTemplate: { kind: 'path', description: 'For an API target: the template that is filled for each entity.' },
    normalize: { kind: 'flag', description: 'Nested objects and arrays become entities, where the target wants that.' },
    selectedObjects: {
      kind: 'text',
      description: 'The entities to derive: "sales:[orders, items];crm". Without it, all.',
    },
    selectedViews: { kind: 'text', description: 'The views to derive, written in the same way. Without it, all.' },
    targetVersion: { kind: 'text', description: 'The version of the database, for a new model.' },
  },
  run: async ({ options, output, openWindow }) => {
    // Blank parts are skipped, so "a.json; ;b.json" gives two paths, and a ";" at the end does no
    // harm. Each path is trimmed and resolved before it is validated.
    const polyglotPaths = options.polyglotModels
      .split(';')
      .flatMap((path) => (path.trim() ? validateModelFile(resolveCliPath(path.trim())) : []));
    // A text such as ";" satisfies the required option but names no file.
    if (polyglotPaths.length === 0) throw new Error('No polyglot model is named');

    const window = await openWindow(options.target);
    // From here on, the validated target is used in place of the typed name. Its version is
    // checked against it too.
    const target = validateTarget(window.getState().targets, options.target);
    // Loaded only here, so that the help answers at once.
    const { deriveModelFile } = await import('../../../ui/polyglot/byCommand.ts');
    const { countChanges, hasChanges } = await import('../../../ui/polyglot/sources.ts');
    // Stays undefined without a template. The check below is then skipped, and `getTemplate` is
    // undefined as well.
    const api = options.apiTemplate ? await import('../../../ui/api/generateApi.ts') : undefined;
    // Awaited before the derivation begins, so that a refusal comes before the target file is
    // touched.
    if (api) await window.perform(api.refuseToReplace(options.targetModel, [options.apiTemplate]));
    const changes = await window.perform(
      deriveModelFile({
        path: options.targetModel,
        target,
        targetVersion: validateTargetVersion(target, options.targetVersion),
        polyglotPaths,
        getTemplate: api?.openTemplate({ apiTarget: target, template: options.apiTemplate }),
        kind: options.pathType ?? 'absolute',
        normalization: Boolean(options.normalize),
        entities: parseSelectedObjects(options.selectedObjects),
        views: parseSelectedObjects(options.selectedViews),
      }),
    );
    // Warnings come before the early return below, so they are seen even when nothing was derived.
    for (const warning of changes.warnings ?? []) output.warn(warning);
    if (!hasChanges(changes)) return output.report('Nothing was derived: there is nothing that the model lacks.');

    output.report(countChanges(changes));
    output.report('Model derived successfully.');
  },
});
