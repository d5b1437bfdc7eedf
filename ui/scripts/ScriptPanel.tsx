import slidersHorizontal from 'lucide-static/icons/sliders-horizontal.svg?raw';
import { lazy, Suspense, useState } from 'react';
import { shallowEqual } from 'react-redux';
import { getText } from '../../config/texts/getText.ts';
import { findFormat, getFileInfo, getKind } from '../../formats/scripts/kinds.ts';
import type { ScriptPart } from '../../formats/scripts/writer.ts';
import { openDialog } from '../frame/dialogs/dialogs.ts';
import { useWindowDispatch, useWindowState } from '../frame/hooks.tsx';
import { showToast } from '../frame/toast/toast.ts';
import { Icon } from '../look/Icon.tsx';
import { ToolButton } from '../look/ToolButton.tsx';
import { getTarget } from '../store/targets.ts';
import { generationOptionsDialog } from './generationOptionsDialog.ts';
import { PanelChoices } from './PanelChoices.tsx';
import { ScriptMessages } from './ScriptMessages.tsx';
import { getPanel, type Panel, type ScriptPage } from './panels.ts';
import './scripts.css';
import { usePanelScript, type ShownScript } from './usePanelScript.tsx';

const CodeView = lazy(() => import('../frame/code/CodeView.tsx'));

/** The script of the tab in front, as the model is now. */
export const ScriptPanel = ({ page }: { readonly page: ScriptPage }) => {
  const panel = useWindowState((state) => getPanel(state, page), shallowEqual);

  return panel && <Script page={page} panel={panel} />;
};

const Script = ({ page, panel }: { readonly page: ScriptPage; readonly panel: Panel }) => {
  const dispatch = useWindowDispatch();
  const target = useWindowState(getTarget);
  const [attempt, setAttempt] = useState(0);
  const [partIndex, setPartIndex] = useState(0);
  const [isValidating, setValidating] = useState(false);
  const script = usePanelScript(panel, attempt);
  const { parts = [], canValidate, isWriting } = script;
  const part = parts[partIndex] ?? parts[0];
  const choice = { target, ...panel };
  const kind = getKind(choice);

  const copy = async () => {
    await navigator.clipboard.writeText(part?.script ?? '');
    dispatch(showToast(getText(target, 'SCRIPTS___COPIED')));
  };
  return (
    <div className="script-panel" aria-busy={isWriting}>
      <div className="script-tools">
        <PanelChoices page={page} panel={panel} />
        <span className="push" />
        {canValidate && (
          <button
            type="button"
            className="toolbar-item with-text"
            aria-pressed={isValidating}
            onClick={() => setValidating(!isValidating)}
          >
            {getText(target, 'CENTRAL_PANE___VALIDATE')}
          </button>
        )}
        {Boolean(kind.scriptGenerationOptions?.length) && (
          <ToolButton
            icon={{ drawing: slidersHorizontal }}
            text={getText(target, 'FE_SCRIPT_GENERATION_OPTIONS___OPEN_MODAL')}
            onPress={() => void dispatch(openDialog(generationOptionsDialog, { kindKey: panel.kindKey }))}
          />
        )}
        <ToolButton
          icon="copy"
          text={getText(target, 'MODAL_WINDOW___COPY_TO_CLIPBOARD')}
          isDisabled={!part?.script || isWriting}
          onPress={copy}
        />
      </div>
      {parts.length > 1 && <PartTabs parts={parts} shown={part} onShow={setPartIndex} />}
      {isValidating && canValidate && parts[0] && <ScriptMessages panel={panel} script={parts[0].script} />}
      {part?.script ? (
        <Suspense>
          <CodeView
            id={`${panel.key} ${panel.kindKey} ${panel.id} ${part.title}`}
            text={part.script}
            mode={findFormat(choice)?.mode ?? kind.mode ?? getFileInfo(choice).extension}
            label={kind.name}
          />
        </Suspense>
      ) : (
        <NoScript panel={panel} script={script} onRetry={() => setAttempt(attempt + 1)} />
      )}
    </div>
  );
};

interface PartTabsProps {
  readonly parts: readonly ScriptPart[];
  readonly shown: ScriptPart | undefined;
  readonly onShow: (index: number) => void;
}

const PartTabs = ({ parts, shown, onShow }: PartTabsProps) => (
  <div className="band">
    <div className="tabs" role="tablist">
      {parts.map((part, index) => (
        <button
          key={index}
          type="button"
          className="tab"
          role="tab"
          aria-selected={part === shown}
          onClick={() => onShow(index)}
        >
          <span className="name">{part.title || getText(undefined, 'SCRIPTS___STATEMENTS')}</span>
        </button>
      ))}
    </div>
  </div>
);

interface NoScriptProps {
  readonly panel: Panel;
  readonly script: ShownScript;
  readonly onRetry: () => void;
}

const NoScript = ({ panel, script: { failure, parts, isWriting }, onRetry }: NoScriptProps) => {
  const isDelta = useWindowState(({ mainModel }) => mainModel.compMode === true);
  if (failure !== undefined && !isWriting) {
    return (
      <div className="placeholder" role="alert">
        <p className="script-failure">
          <Icon name="circleX" className="icon error" />
          {getText(undefined, 'CENTRAL_PANE___FE_ERROR_SCRIPT')}
        </p>
        <p className="script-reason">{failure}</p>
        <button type="button" className="button" onClick={onRetry}>
          {getText(undefined, 'SCRIPTS___TRY_AGAIN')}
        </button>
      </div>
    );
  }

  const chooseText = () => {
    if (isWriting) return 'CENTRAL_PANE___FE_SCRIPT_IS_GENERATING';
    if (isDelta) return 'MODAL_WINDOW___SCRIPT_EMPTY_MESSAGE_FOR_DELTA_MODEL';
    return parts?.length === 0 && panel.level === 'entity'
      ? 'TOOLTIPS___ACTIVATED'
      : 'MODAL_WINDOW___SCRIPT_EMPTY_TITLE';
  };
  return (
    <div className="placeholder" role="status">
      <p>{getText(undefined, chooseText())}</p>
    </div>
  );
};
