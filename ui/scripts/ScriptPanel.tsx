/*
 * Shows the script of one script page, with its toolbar, tabs for its parts, messages and, where
 * the kind offers it, a second view beside the first. `usePanelScript` supplies the script, and
 * the toolbar, tabs and first view all draw on that one result. The split goes through the
 * window's store, while the part in front and the validation toggle are local state that ends with
 * the component. Validation and the API viewer work on the first part, whichever tab is in front.
 * Copy and save wait for the newest script instead of taking the text on screen.
 */
import slidersHorizontal from 'lucide-static/icons/sliders-horizontal.svg?raw';
import { lazy, Suspense, useState } from 'react';
import { shallowEqual } from 'react-redux';
import { getTargetText, getText, type TextKey } from '../../config/texts/getText.ts';
import { getKind } from '../../formats/scripts/kinds.ts';
import { openDialog } from '../frame/dialogs/dialogs.ts';
import { useWindowDispatch, useWindowState } from '../frame/hooks.tsx';
import { Tabs } from '../frame/panes/Tabs.tsx';
import { showToast } from '../frame/toast/toast.ts';
import { ToolButton } from '../look/ToolButton.tsx';
import { getTarget } from '../store/targets.ts';
import { ApplyButton } from './ApplyButton.tsx';
import { generationOptionsDialog } from './generationOptionsDialog.ts';
import { PanelChoices } from './PanelChoices.tsx';
import { MessageList, ScriptMessages } from './ScriptMessages.tsx';
import { getPanel, isPanelSplit, scriptPanelChanged, type Panel, type ScriptPage } from './panels.ts';
import { Notice, ScriptText } from './ScriptText.tsx';
import './scripts.css';
import { savePanelScript } from './savePanelScript.ts';
import { usePanelScript } from './usePanelScript.tsx';

/**
 * `lazy` needs a default export and `ApiViewer` is a named one, so the module is wrapped. It loads
 * when a second view first renders it.
 */
const ApiViewer = lazy(async () => ({ default: (await import('./ApiViewer.tsx')).ApiViewer }));

/** The script of the tab in front, as the model is now. */
export const ScriptPanel = ({ page }: { readonly page: ScriptPage }) => {
  // With `shallowEqual`, a new panel object whose fields are the same causes no new render.
  const panel = useWindowState((state) => getPanel(state, page), shallowEqual);

  return panel && <Script page={page} panel={panel} />;
};

const Script = ({ page, panel }: { readonly page: ScriptPage; readonly panel: Panel }) => {
  const dispatch = useWindowDispatch();
  // Has three states: undefined hides the toggle, false shows it unpressed, and true also renders
  // the second view.
  const isSplit = useWindowState((state) => isPanelSplit(state, panel));
  const [partIndex, setPartIndex] = useState(0);
  const [isValidating, setValidating] = useState(false);
  const script = usePanelScript(panel);
  const { parts = [], canValidate, warnings = [], isWriting } = script;
  // The index can outlive the part it pointed to, since the script is written anew while the state
  // stays. With index 2 and two parts left, `parts[2]` is undefined and the first part shows. The
  // tabs and `getScript` fall back in the same way, so all three have to change together.
  const part = parts[partIndex] ?? parts[0];

  return (
    <div className="text-page script-panel" aria-busy={isWriting}>
      <div className="script-tools">
        <PanelChoices page={page} panel={panel} />
        <div className="script-actions push">
          {isSplit !== undefined && (
            <Toggle
              text="CENTRAL_PANE___SPLIT_MODEL_LEVEL_FE_VIEW"
              isOn={isSplit}
              onChange={(isOn) => dispatch(scriptPanelChanged({ key: panel.key, isSplit: isOn }))}
            />
          )}
          {canValidate && <Toggle text="CENTRAL_PANE___VALIDATE" isOn={isValidating} onChange={setValidating} />}
          {/* Leaving a field begins a new script. The click that did so must still count. */}
          <ApplyButton panel={panel} isDisabled={!parts[0]?.script} />
          <ScriptButtons
            panel={panel}
            isDisabled={!part?.script}
            getScript={async () => {
              // Takes the parts from the awaited result, because those of this render can be older
              // than the script now being written.
              const { parts: written = [] } = await script.waitForScript();
              return (written[partIndex] ?? written[0])?.script;
            }}
          />
        </div>
      </div>
      {parts.length > 1 && (
        <div className="band">
          <Tabs
            tabs={parts.map(({ title }, id) => ({ id, text: title || getText('SCRIPTS___STATEMENTS') }))}
            shown={parts[partIndex] ? partIndex : 0}
            onShow={setPartIndex}
          />
        </div>
      )}
      {warnings.length > 0 && <MessageList messages={warnings.map((title) => ({ type: 'warning', title }))} />}
      {isValidating && canValidate && parts[0] && <ScriptMessages panel={panel} script={parts[0].script} />}
      <div className="script-views">
        <ScriptText panel={panel} script={script} part={part} />
        {isSplit && <SecondView panel={panel} text={parts[0]?.script ?? ''} />}
      </div>
    </div>
  );
};

interface ToggleProps {
  readonly text: TextKey;
  readonly isOn: boolean;
  readonly onChange: (isOn: boolean) => void;
}

/**
 * Holds no state of its own: a click reports the opposite of `isOn`, and the button changes once
 * the caller passes the new value.
 */
const Toggle = ({ text, isOn, onChange }: ToggleProps) => (
  <button type="button" className="toolbar-item with-text" aria-pressed={isOn} onClick={() => onChange(!isOn)}>
    {getText(text)}
  </button>
);

interface ScriptButtonsProps {
  readonly panel: Panel;
  readonly isDisabled: boolean;
  /** Resolves with nothing if the newest script couldn't be written, which the panel shows. */
  readonly getScript: () => Promise<string | undefined>;
}

const ScriptButtons = ({ panel, isDisabled, getScript }: ScriptButtonsProps) => {
  const { kindKey } = panel;
  const dispatch = useWindowDispatch();
  const target = useWindowState(getTarget);
  const copy = async () => {
    const text = await getScript();
    // An empty text stops here as well, so the clipboard keeps what it had and no toast appears.
    if (!text) return;
    // Awaited so that the toast shows only after the text is on the clipboard.
    await navigator.clipboard.writeText(text);
    dispatch(showToast(getTargetText(target, 'SCRIPTS___COPIED')));
  };

  const save = async () => {
    const text = await getScript();
    if (text) await dispatch(savePanelScript(panel, text));
  };

  return (
    <>
      {Boolean(getKind({ target, kindKey }).scriptGenerationOptions?.length) && (
        <ToolButton
          icon={{ drawing: slidersHorizontal }}
          text={getTargetText(target, 'FE_SCRIPT_GENERATION_OPTIONS___OPEN_MODAL')}
          onPress={() => void dispatch(openDialog(generationOptionsDialog, { kindKey }))}
        />
      )}
      <ToolButton
        icon="copy"
        text={getTargetText(target, 'MODAL_WINDOW___COPY_TO_CLIPBOARD')}
        isDisabled={isDisabled}
        onPress={copy}
      />
      <ToolButton
        icon="save"
        text={getTargetText(target, 'CENTRAL_PANE___SCRIPT_FE_TOOLTIP')}
        isDisabled={isDisabled}
        onPress={save}
      />
    </>
  );
};

const SecondView = ({ panel, text }: { readonly panel: Panel; readonly text: string }) => {
  // The default lets a kind without a `splitView` go on to the second script, with no options
  // switched.
  const { splitView = {} } = getKind({ target: useWindowState(getTarget), ...panel });
  if (splitView.swaggerUIView) {
    return (
      <Suspense fallback={<Notice text="SCRIPTS___LOADING" />}>
        <ApiViewer script={text} />
      </Suspense>
    );
  }

  // Turns a list of option ids into flags: `['a', 'b']` becomes `{ a: true, b: true }`. They are
  // spread after the panel's own options and so win where both have the same id.
  const switched = Object.fromEntries((splitView.byAdditionalOptions ?? []).map((id) => [id, true]));
  const additionalOptions = { ...panel.additionalOptions, ...switched };
  // `ScriptText` builds the id of its code view from the key. Without the suffix, both views would
  // have the same id whenever their parts have the same title.
  return <SecondScript panel={{ ...panel, key: `${panel.key} second`, additionalOptions }} />;
};

/**
 * A component of its own because hooks can't follow the early return in `SecondView`. This way no
 * second script is requested while the API viewer is shown.
 */
const SecondScript = ({ panel }: { readonly panel: Panel }) => {
  const script = usePanelScript(panel);

  return <ScriptText panel={panel} script={script} part={script.parts?.[0]} />;
};
