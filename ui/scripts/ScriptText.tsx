/*
 * Shows one part of a script in a code view or, if the part has no visible text, a notice or a
 * failure that says why. It doesn't write scripts itself: the caller passes in the result of
 * `usePanelScript` and the part to show. Several reasons can hold at once, and the order of the
 * checks decides which one the person reads.
 */
import { lazy, Suspense } from 'react';
import { getText, type TextKey } from '../../config/texts/getText.ts';
import { canShowDelta, findFormat, getFileInfo, getKind } from '../../formats/scripts/kinds.ts';
import type { ScriptPart } from '../../formats/writing/writer.ts';
import { useWindowState } from '../frame/hooks.tsx';
import { Icon } from '../look/Icon.tsx';
import { getTarget } from '../store/targets.ts';
import { OpenLogButton } from './controls.tsx';
import type { Panel } from './panels.ts';
import type { ShownScript } from './usePanelScript.tsx';

const CodeView = lazy(() => import('../frame/code/CodeView.tsx'));

interface ScriptTextProps {
  readonly panel: Panel;
  readonly script: ShownScript;
  readonly part: ScriptPart | undefined;
}

/** A part of a script, or why there is none. */
export const ScriptText = ({ panel, script, part }: ScriptTextProps) => {
  const choice = { target: useWindowState(getTarget), ...panel };
  const isDelta = useWindowState(({ mainModel }) => mainModel.compMode === true);
  const { failure, parts, isWriting } = script;
  const { mode, name } = getKind(choice);
  // Text wins over all the states below, so a part that is still passed in stays on screen while
  // the next script is written. A part of nothing but white space counts as empty.
  if (part?.script.trim()) {
    return (
      <Suspense fallback={<Notice text="SCRIPTS___LOADING" />}>
        <CodeView
          id={`${panel.key} ${panel.kindKey} ${panel.id} ${part.title}`}
          text={part.script}
          mode={findFormat(choice)?.mode ?? mode ?? getFileInfo(choice).extension}
          label={name}
        />
      </Suspense>
    );
  }

  // Checked before writing and failure, because for such a kind neither would be the lasting
  // reason that nothing is shown.
  if (isDelta && !canShowDelta(choice)) return <Notice text="SCRIPTS___NO_ALTER_SCRIPT" />;
  if (isWriting) return <Notice text="CENTRAL_PANE___FE_SCRIPT_IS_GENERATING" />;
  if (failure !== undefined) return <Failure script={script} />;
  if (isDelta) return <Notice text="MODAL_WINDOW___SCRIPT_EMPTY_MESSAGE_FOR_DELTA_MODEL" />;
  // An undefined `parts` is not the same as an empty list: the notice for an entity needs a result
  // that has come back with no parts.
  const isLeftOut = parts?.length === 0 && panel.level === 'entity';
  return <Notice text={isLeftOut ? 'TOOLTIPS___ACTIVATED' : 'MODAL_WINDOW___SCRIPT_EMPTY_TITLE'} />;
};

export const Notice = ({ text }: { readonly text: TextKey }) => (
  <div className="placeholder" role="status">
    <p>{getText(text)}</p>
  </div>
);

/**
 * Shown in place of the script, and not in a message box: the script is written anew after each edit, and each time
 * there would be another box.
 */
const Failure = ({ script: { failure, retry } }: Pick<ScriptTextProps, 'script'>) => (
  <div className="placeholder" role="alert">
    <p className="script-result">
      <Icon name="circleX" className="icon error" />
      {getText('CENTRAL_PANE___FE_ERROR_SCRIPT')}
    </p>
    <p className="script-reason">{failure}</p>
    <div className="script-result">
      <button type="button" className="button" onClick={retry}>
        {getText('SCRIPTS___TRY_AGAIN')}
      </button>
      <OpenLogButton />
    </div>
  </div>
);
