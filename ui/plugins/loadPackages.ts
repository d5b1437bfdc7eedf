/*
 * Brings targets from the plugin folders into the window, either all of them at the start or a
 * single one after a change. Both ways ask the main process for the files, build a registry from
 * them, put its targets into the store and report what was wrong. Mistakes in usable files are
 * gathered in one toast, while each problem gets a message box of its own; both also go to the
 * log.
 */
import { toPlainError } from '../../common/messages/plainError.ts';
import type { PluginReading, PluginsContent } from '../../common/channels/plugins.ts';
import { builtInRegistry, getLinkOfName } from '../../config/registry/targetRegistry.ts';
import { getText } from '../../config/texts/getText.ts';
import { closeButton, showMessageBox } from '../frame/dialogs/messageBox.ts';
import { showToast } from '../frame/toast/toast.ts';
import type { WindowState } from '../store/state.ts';
import type { Thunk } from '../store/store.ts';
import { optionFilesRead } from '../store/targetOptions.ts';
import { keepBuiltTargets } from './builtTargets.ts';
import { buildRegistry, type BuiltRegistry, type PluginProblem } from './buildRegistry.ts';
import { replaceTargets, type ModelOutcome } from './replaceTargets.ts';

/**
 * Loads all targets. A model can be opened when this has settled; it never rejects, and the built-in targets are there
 * whatever happens. A command that works on one target names it, and waits for no other.
 */
export const loadPackages = ({ buildId, ...reading }: PluginReading = {}): Thunk<Promise<void>> =>
  async function loadPackagesAction(dispatch, getState, { host }) {
    try {
      // Without a buildId, or with the option off, the request carries none and nothing is kept
      // afterwards.
      const isCached = buildId !== undefined && getState().options.general.cachesPlugins;
      // What the caller gives is spread after the person's own place, so it wins.
      const request = { ...getCustomizationPlace(getState()), ...reading, ...(isCached && { buildId }) };
      const content = await host.main.request('plugins:read', request);
      const built = buildRegistry(content);
      dispatch(replaceTargets(built.registry));
      dispatch(optionFilesRead(content.optionFiles ?? {}));
      dispatch(reportFaults(content, built));
      // The person sees the window first.
      if (isCached) setTimeout(() => dispatch(keepBuiltTargets(content, built)), 3000);
    } catch (error) {
      // The empty target stands for a failure that belongs to no single plugin.
      dispatch(showPluginProblem({ target: '', error }));
    }
  };

/**
 * Reads one plugin again. The other targets stay the same objects, so that nothing has to be computed again for them.
 */
export const reloadPlugin = (name: string): Thunk<Promise<ModelOutcome>> =>
  async function reloadPluginAction(dispatch, getState, { host }) {
    const link = getLinkOfName(name);
    // A plugin can't replace a built-in target, so there is nothing to read again.
    if (builtInRegistry.has(link)) return 'untouched';
    const request = { ...getCustomizationPlace(getState()), target: link };
    const content = await host.main.request('plugins:read', request);
    const { registry, problems, warnings } = buildRegistry(content);
    // The new registry also holds freshly made built-in targets. Only the one asked for is taken
    // from it, into a copy of the present map.
    const targets = new Map(getState().targets);
    const target = registry.get(link);
    // No target comes back for a plugin that was removed or can't be used, and then the old one
    // must go too.
    if (target) targets.set(link, target);
    else targets.delete(link);
    // The built-in targets were customized again as well, and their faults would otherwise be told
    // a second time.
    const pickOwn = <Told extends { readonly target: string }>(told: readonly Told[]) =>
      told.filter((each) => each.target === link);
    dispatch(reportFaults(content, { registry, problems: pickOwn(problems), warnings: pickOwn(warnings) }));
    return dispatch(replaceTargets(targets));
  };

/** Where the person's own properties of targets lie, if it isn't the application's own place. */
export const getCustomizationPlace = ({ options }: WindowState): PluginReading => {
  const { customPropertiesPath } = options.paths;
  return customPropertiesPath ? { customPropertiesPath } : {};
};

/** How many mistakes are shown for each target. The log has all of them. */
const shownMistakes = 20;

const reportFaults = ({ incompatible = [] }: PluginsContent, { registry, problems, warnings }: BuiltRegistry): Thunk =>
  function reportFaultsAction(dispatch, _getState, { host }) {
    const mistakes = [...Map.groupBy(warnings, ({ target }) => target)].map(([target, ofTarget]) => {
      const title = getText('PLUGIN_MANAGER___MISTAKES', { target });
      const messages = ofTarget.map(({ message }) => message);
      host.main.push('log:write', { kind: 'warn', title, data: messages.join('\n\n') });
      // With 23 mistakes, 20 are shown and the last line counts the other 3. With 20 or fewer
      // there is no such line.
      const count = messages.length - shownMistakes;
      const rest = count > 0 ? [getText('IMPORT___MORE_WARNINGS', { count })] : [];
      return `${title}\n${[...messages.slice(0, shownMistakes), ...rest].join('\n\n')}`;
    });
    const notices = [...incompatible, ...mistakes].map((message) => `Warning: ${message}`);
    if (notices.length > 0) dispatch(showToast(notices.join('\n\n'), { isError: true }));
    // Compared in capitals, since problems of built-in targets are filed that way whatever the
    // case of the link. A target with a faulty customization is still usable, so it isn't called
    // left out.
    const usable = new Set([...registry.keys()].map((link) => link.toUpperCase()));
    for (const problem of problems) dispatch(showPluginProblem(problem, !usable.has(problem.target.toUpperCase())));
  };

const showPluginProblem = ({ target, error }: PluginProblem, isLeftOut = false): Thunk =>
  function showPluginProblemAction(dispatch, _getState, { host }) {
    const { message } = toPlainError(error);
    const title = getText('MODAL_WINDOW___LOADING_PLUGIN_WARNING', { target });
    host.main.push('log:write', { kind: 'error', title, data: toPlainError(error) });
    const explanation = getText('MODAL_WINDOW___PLUGIN_CONFIG_WARNING_PRE_BODY');
    const consequences = isLeftOut ? [getText('PLUGIN_MANAGER___LEFT_OUT')] : [];
    // Not waited for, so loading goes on while the box is open.
    void dispatch(
      showMessageBox({
        type: 'warning',
        title,
        message: [explanation, message, ...consequences].join('\n\n'),
        buttons: closeButton,
      }),
    );
  };
