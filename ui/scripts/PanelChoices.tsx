/*
 * Draws the choices above a script: kind, format, level, create or update, and the additional
 * options. Nothing is held here; each value comes from the panel, and each change is dispatched
 * with the panel's key, after which the new panel comes back as a prop. The kind decides which
 * formats and options there are, so changing it can change the other controls.
 */
import { shallowEqual } from 'react-redux';
import { getTargetText } from '../../config/texts/getText.ts';
import { getAdditionalOptions, getKind, listFormats } from '../../formats/scripts/kinds.ts';
import { indexById } from '../../model/indexById.ts';
import { useWindowDispatch, useWindowState } from '../frame/hooks.tsx';
import { Check } from '../look/Check.tsx';
import { getOpenTabs } from '../store/openTabs.ts';
import { getTarget } from '../store/targets.ts';
import { Choice } from '../look/Choice.tsx';
import { levelTexts } from './controls.tsx';
import {
  listPanelKinds,
  listPanelLevels,
  scriptPanelChanged,
  type Panel,
  type PanelChoice,
  type ScriptPage,
} from './panels.ts';

/** Which script the panel shows. */
export const PanelChoices = ({ page, panel }: { readonly page: ScriptPage; readonly panel: Panel }) => {
  const dispatch = useWindowDispatch();
  const target = useWindowState(getTarget);
  // Selectors that return lists may build a new array at each call. Comparing the items keeps an
  // equal list from causing another render.
  const kindKeys = useWindowState((state) => listPanelKinds(state, page), shallowEqual);
  const levels = useWindowState((state) => listPanelLevels(state, panel.kindKey), shallowEqual);
  // For a view, the entity level is shown under the word for a view; the value behind it stays
  // 'entity'.
  const isView = useWindowState((state) => getOpenTabs(state).shown?.type === 'view');
  const model = useWindowState(({ mainModel }) => mainModel);
  // Undefined unless the panel's id belongs to a bucket, and then no name is shown.
  const container = indexById(model.buckets).get(panel.id ?? '');
  const kind = getKind({ target, kindKey: panel.kindKey });
  // The first text may be empty as well as absent, so || is used here and not ??.
  const viewText = getTargetText(target, 'DOCUMENTATION___VIEW') || getTargetText(target, 'DOCUMENTATION___VIEW_KIND');
  // Only the changed fields are sent; the key tells which panel they belong to.
  const change = (choice: PanelChoice) => dispatch(scriptPanelChanged({ key: panel.key, ...choice }));

  // An additional option that was switched off stays off, because ?? passes over undefined or null
  // but not over false. Without a choice it is on only if its default is exactly true. A change
  // copies the other options first, since the new object takes the place of the old one. A format
  // without a name shows its keyword.
  return (
    <>
      <Choice
        label={getTargetText(target, 'SCRIPTS___KIND')}
        value={panel.kindKey}
        choices={kindKeys.map((kindKey) => [kindKey, getKind({ target, kindKey }).name])}
        onChange={(kindKey) => change({ kindKey })}
      />
      <Choice
        label={getTargetText(target, 'CENTRAL_PANE___SCRIPT_FORMAT')}
        value={panel.format}
        choices={listFormats(kind).map(({ keyword, name = keyword }) => [keyword, name])}
        onChange={(format) => change({ format })}
      />
      <Choice
        label={getTargetText(target, 'SCRIPTS___LEVEL')}
        value={panel.level}
        choices={levels.map((level) => [
          level,
          isView && level === 'entity' ? viewText : getTargetText(target, levelTexts[level]),
        ])}
        onChange={(level) => change({ level })}
      />
      {container && (
        <span className="name secondary" title={container.name}>
          {container.name}
        </span>
      )}
      {kind.hasUpdateScript && (
        <Choice
          label={getTargetText(target, 'CENTRAL_PANE___SCRIPT_TYPE')}
          value={panel.isUpdate ? 'update' : 'create'}
          choices={[
            ['create', getTargetText(target, 'MODAL_WINDOW___FE_SCRIPT_OPTION_CREATE')],
            ['update', getTargetText(target, 'MODAL_WINDOW___FE_SCRIPT_OPTION_UPDATE')],
          ]}
          onChange={(type) => change({ isUpdate: type === 'update' })}
        />
      )}
      {getAdditionalOptions(kind, panel.level, model).map(({ id, name, value }) => (
        <Check
          key={id}
          label={name}
          value={panel.additionalOptions[id] ?? value === true}
          onChange={(isOn) => change({ additionalOptions: { ...panel.additionalOptions, [id]: isOn } })}
        />
      ))}
    </>
  );
};
