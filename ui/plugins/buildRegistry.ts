import type { FolderContent, PluginsContent } from '../../common/channels/plugins.ts';
import { toPlainError } from '../../common/messages/plainError.ts';
import { buildTarget } from '../../config/plugins/buildTarget.ts';
import { checkPluginTree, checkTypesAreComplete } from '../../config/plugins/checkPluginTree.ts';
import { customizeTarget } from '../../config/plugins/customizeTarget.ts';
import { markCustom } from '../../config/plugins/markCustom.ts';
import { mergePluginTrees } from '../../config/plugins/mergePluginTrees.ts';
import { readPluginTree, type PluginConfigTree } from '../../config/plugins/pluginTree.ts';
import { builtInRegistry, type TargetRegistry } from '../../config/registry/targetRegistry.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { readBuiltTarget } from './builtTargets.ts';

/** The part of a folder that couldn't be used. The other targets aren't touched by it. */
export interface PluginProblem {
  /** The target's key. */
  readonly target: string;
  readonly error: unknown;
}

/** A mistake in a file that is used nevertheless. */
export interface PluginWarning {
  readonly target: string;
  readonly message: string;
}

export interface BuiltRegistry {
  readonly registry: TargetRegistry;
  readonly problems: readonly PluginProblem[];
  readonly warnings: readonly PluginWarning[];
}

/**
 * Every target that there is: those of the plugins and the built-in ones, each as the person has changed it. A plugin
 * can't take the place of a built-in target.
 */
export const buildRegistry = ({ plugins, customizations }: PluginsContent): BuiltRegistry => {
  const problems: PluginProblem[] = [];
  const warnings: PluginWarning[] = [];
  const attempt = <Result>(target: string, work: () => Result): Result | undefined => {
    try {
      return work();
    } catch (error) {
      problems.push({ target, error });
      return undefined;
    }
  };
  const read = (target: string, folder: FolderContent, checks?: FolderChecks): PluginConfigTree =>
    readTree(folder, { ...checks, warn: (message) => warnings.push({ target, message }) });
  const getCustomization = (link: string, targetTypes: readonly string[]): Partial<PluginConfigTree> =>
    attempt(link, () => markCustom(read(link, customizations[link] ?? { files: [] }, { targetTypes }))) ?? {};

  const targets = [
    ...plugins.map((plugin) => {
      const built = readBuiltTarget(plugin);
      if (built) return built;
      const link = plugin.name.toUpperCase();
      const tree = attempt(link, () => read(link, plugin, { checkFurther: checkTypesAreComplete }));
      const customization = getCustomization(link, Object.keys(tree?.types ?? {}));
      const build = (own: Partial<PluginConfigTree>) =>
        tree &&
        attempt(link, () =>
          buildPlugin({ path: plugin.path, tree, customization: own, customizationPath: customizations[link]?.path }),
        );
      // What the person wrote can be faulty: then the plugin is used without it.
      return build(customization) ?? (customizations[link] && build({}));
    }),
    ...[...builtInRegistry].map(([link, target]) => {
      const customization = getCustomization(link.toUpperCase(), Object.keys(target.fieldConfiguration.structure));
      return attempt(link, () => customizeTarget(target, customization)) ?? target;
    }),
  ].filter((target) => target !== undefined);

  return { registry: new Map(targets.map((target) => [target.target.link, target])), problems, warnings };
};

interface PluginSources {
  readonly path: string;
  readonly tree: PluginConfigTree;
  readonly customization: Partial<PluginConfigTree>;
  readonly customizationPath: string | undefined;
}

const buildPlugin = ({ path, tree, customization, customizationPath }: PluginSources): TargetConfigs => {
  const whole = mergePluginTrees(customization, tree);
  // The plugin's own types have been checked, so an error here comes from the person's changes.
  withFolderInError(customizationPath, () => checkTypesAreComplete(whole));
  return buildTarget(whole, path);
};

interface FolderChecks {
  readonly targetTypes?: readonly string[];
  readonly checkFurther?: (tree: PluginConfigTree) => void;
}

const readTree = (
  { path, files, problem }: FolderContent,
  { targetTypes = [], checkFurther, warn }: FolderChecks & { readonly warn: (message: string) => void },
): PluginConfigTree =>
  withFolderInError(path, () => {
    if (problem !== undefined) throw new Error(problem);
    const tree = readPluginTree(files);
    for (const message of checkPluginTree(tree, { files, targetTypes })) warn(nameFolder(message, path));
    checkFurther?.(tree);
    return tree;
  });

/** Adds the folder, since a file of the same name can lie in the plugin's folder and in the person's own. */
const nameFolder = (message: string, path: string | undefined): string =>
  message.replace(/\nFile: /, (place) => (path ? `${place}${path}/` : place));

const withFolderInError = <Result>(path: string | undefined, work: () => Result): Result => {
  try {
    return work();
  } catch (error) {
    throw new Error(nameFolder(toPlainError(error).message, path), { cause: error });
  }
};
