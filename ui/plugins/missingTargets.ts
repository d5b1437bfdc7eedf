/*
 * Finds the SQL targets that come with the application but aren't installed, and hands them on
 * together with the ways to install or choose one.
 */
import type { TargetConfigs } from '../../config/target.ts';
import { findDialectOf } from '../../formats/sql/dialectNames.ts';
import type { TargetSupply } from '../lifecycle/hooks.ts';
import type { Thunk } from '../store/store.ts';
import { buildRegistry } from './buildRegistry.ts';
import { installIncluded } from './changePlugins.ts';
import { getCustomizationPlace } from './loadPackages.ts';
import { getPluginsOverview, showPluginManager } from './pluginManager.ts';

/** Most people come with an SQL database. As long as no installed target is for one, the application offers its own. */
const findMissingTargets: Thunk<Promise<readonly TargetConfigs[]>> = async function findMissingTargetsAction(
  dispatch,
  getState,
  { host },
) {
  // One target with an SQL dialect is enough to offer nothing more.
  if ([...getState().targets.values()].some(findDialectOf)) return [];
  const { included } = await dispatch(getPluginsOverview);
  const links = included.filter(({ isInstalled }) => !isInstalled).map(({ name }) => name.toUpperCase());
  if (links.length === 0) return [];

  const request = { ...getCustomizationPlace(getState()), isIncluded: true } as const;
  // These targets are only built to be shown: they don't enter the store, and problems with them
  // aren't told.
  const { registry } = buildRegistry(await host.main.request('plugins:read', request));
  // A link whose plugin couldn't be built gives no entry instead of an undefined one.
  return links.flatMap((link) => registry.get(link) ?? []).filter(findDialectOf);
};

export const pluginTargets: TargetSupply = {
  findMissing: findMissingTargets,
  install: installIncluded,
  choose: showPluginManager('available', { endsWithNewTarget: true }),
};
