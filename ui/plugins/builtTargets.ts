import type { PluginFolder, PluginsContent } from '../../common/channels/plugins.ts';
import { tryParseJson } from '../../common/parseJson.ts';
import { deserializeTarget, serializeTarget } from '../../config/registry/serializeTarget.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { isRecord } from '../../model/objects.ts';
import type { Thunk } from '../store/store.ts';
import type { BuiltRegistry } from './buildRegistry.ts';

// Building a target takes longer than reading a built one, so a page keeps what it has built for the next start.

/** The target as it was built before. Nothing if there is none, or if its file is damaged. */
export const readBuiltTarget = ({ name, built }: PluginFolder): TargetConfigs | undefined => {
  const target = built === undefined ? undefined : tryParseJson(built);
  const isWhole = isRecord(target) && isRecord(target['target']) && target['target']['link'] === name.toUpperCase();
  try {
    return isWhole ? deserializeTarget(target as unknown as TargetConfigs) : undefined;
  } catch {
    return undefined;
  }
};

/** Not those with mistakes in their files: these are told at every start. */
export const keepBuiltTargets = ({ plugins }: PluginsContent, built: BuiltRegistry): Thunk =>
  function keepBuiltTargetsAction(_dispatch, _getState, { host }) {
    const faulty = new Set([...built.problems, ...built.warnings].map(({ target }) => target));
    for (const plugin of plugins) {
      const { name, builtKey: key } = plugin;
      const target = built.registry.get(name.toUpperCase());
      if (!key || !target || faulty.has(name.toUpperCase()) || readBuiltTarget(plugin)) continue;
      const text = JSON.stringify(serializeTarget(target));
      // Where it can't be written, the next start builds it again.
      host.main.request('plugins:keepBuilt', { name, key, text }).catch(() => {});
    }
  };
