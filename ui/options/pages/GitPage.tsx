/*
 * Edits the git options and reports whether the chosen git client works. The choice of client
 * lives in the draft, and Diagnostic receives that draft part, so a client can be tried before the
 * options are saved. Its result is kept in local state and handed to Findings, which turns a
 * single problem code into a list of passed checks that ends with the failed one. Until a result
 * fits the chosen client, the state passed in with the page's problem is shown.
 */
import { useState } from 'react';
import { getText, type TextKey } from '../../../config/texts/getText.ts';
import { openLog } from '../../frame/errors/logFile.ts';
import { useWindowDispatch } from '../../frame/hooks.tsx';
import { findGitClient } from '../../git/gitClient.ts';
import type { GitClientState } from '../../git/gitContext.ts';
import { showGitProviderConnectionsModal } from '../../providers/connectionsDialog.ts';
import type { GitOptions } from '../../store/gitOptions.ts';
import { Check } from '../../look/Check.tsx';
import { Icon } from '../../look/Icon.tsx';
import { Button, Count, partsOf, Path, Radios, Section, Select, wordsOf, type PageProps } from '../controls.tsx';

const clients = {
  system: wordsOf('MODAL_WINDOW___OPTIONS_GIT_USE_SYSTEM_GIT_CLIENT'),
  custom: wordsOf('MODAL_WINDOW___OPTIONS_GIT_USE_CUSTOM_GIT_CLIENT'),
};
/**
 * The suffix patterns are shown as they are, while the other labels are looked up as texts. The
 * keys are the values of modelDetectionType.
 */
const detections = {
  '': wordsOf('OPTIONS___MODEL_DETECTION_USUAL'),
  qzvSuffix: '*.qzv.json',
  jsonSuffix: '*.json',
  content: wordsOf('OPTIONS___MODEL_DETECTION_CONTENT'),
};
/**
 * Belongs to an option of the general part of the draft, which is why the page binds general as
 * well as git.
 */
const sides = {
  keepIncomingChanges: wordsOf('MODAL_WINDOW___OPTIONS_GENERAL_RESOLUTION_STRATEGY_INCOMING'),
  keepLocalChanges: wordsOf('MODAL_WINDOW___OPTIONS_GENERAL_RESOLUTION_STRATEGY_CURRENT'),
};

export const GitPage = ({ draft, problem }: PageProps) => {
  const dispatch = useWindowDispatch();
  const git = partsOf(partsOf(draft)('git'));
  const general = partsOf(partsOf(draft)('general'));
  // The option is a boolean but the radios work with keys, so the page translates both ways: true
  // shows 'system', and picking 'custom' writes false. Only this flag is written, so a custom path
  // typed earlier is still there when the user switches back.
  const isSystemClient = git('useSystemGitClient');
  return (
    <>
      <Section heading="MODAL_WINDOW___OPTIONS_GIT_GIT_CLIENT">
        <Radios
          value={isSystemClient.value ? 'system' : 'custom'}
          choices={clients}
          onChange={(client) => isSystemClient.onChange(client === 'system')}
        />
        {!isSystemClient.value && <Path label={clients.custom} extensions={[]} {...git('gitBinaryPath')} />}
        <Diagnostic {...draft.value.git} known={problem?.gitClient} />
      </Section>
      <Section heading="MODAL_WINDOW___OPTIONS_GIT_CONNECTIONS">
        <Button
          text="MODAL_WINDOW___OPTIONS_GIT_MANAGE_REPOSITORY_CONNECTIONS"
          onPress={() => dispatch(showGitProviderConnectionsModal())}
        />
      </Section>
      <Section>
        <Check
          label={wordsOf('MODAL_WINDOW___OPTIONS_GIT_OPTIONS_KEEP_LAST_REPOSITORY_OPENED')}
          {...git('keepLastRepositoryOpened')}
        />
        <div className="check-every">
          <Check
            label={wordsOf('MODAL_WINDOW___OPTIONS_GIT_OPTIONS_CHECK_FOR_REMOTE_COMMITS_EVERY')}
            {...git('autoDetectRemote')}
          />
          <Count
            label={wordsOf('MODAL_WINDOW___OPTIONS_GIT_OPTIONS_SECONDS')}
            isDisabled={!git('autoDetectRemote').value}
            {...git('autoDetectRemoteTimeout')}
          />
        </div>
        <Select
          label={wordsOf('MODAL_WINDOW___OPTIONS_GIT_MODEL_PREFIX_SELECTOR_TITLE')}
          choices={detections}
          {...git('modelDetectionType')}
        />
        <Select
          label={wordsOf('MODAL_WINDOW___OPTIONS_GENERAL_CORRUPTED_MODEL_RESOLUTION_STRATEGY')}
          choices={sides}
          {...general('corruptedModelResolutionStrategy')}
        />
      </Section>
    </>
  );
};

/** Tries the client that is chosen in the dialog, which needn't be the one that is used. */
const Diagnostic = ({
  useSystemGitClient,
  gitBinaryPath,
  known,
}: GitOptions & { readonly known: GitClientState | undefined }) => {
  const dispatch = useWindowDispatch();
  // Identifies the client under test by one string, used to match results, to name the file in
  // messages and, when empty, to disable the button.
  const chosen = useSystemGitClient ? systemGit : gitBinaryPath;
  const [found, setFound] = useState<GitClientState & { readonly chosen: string }>();
  // A result counts only for the client it was made with. After a run for 'git', choosing /opt/git
  // makes the strings differ and known is shown instead; going back to 'git' brings the result
  // back without another run.
  const shown = found?.chosen === chosen ? found : known;
  // The value of chosen is the one from the moment of the press. If the path is edited while the
  // client is being tried, the result is still stored under the old path and so isn't taken for
  // the new one.
  const run = async () =>
    setFound({ ...(await dispatch(findGitClient({ useSystemGitClient, gitBinaryPath }))), chosen });
  return (
    <>
      <div className="values">
        <Button text="MODAL_WINDOW___OPTIONS_GIT_RUN_DIAGNOSTIC" isDisabled={!chosen} onPress={run} />
      </div>
      <div role="status">{shown && <Findings {...shown} chosen={chosen} />}</div>
    </>
  );
};

/**
 * Marks the system client wherever chosen is compared. Diagnostic reads it only while rendering,
 * by which time the module has been evaluated, so its place below that component does no harm.
 */
const systemGit = 'git';

/** In the order in which they are made: behind one that fails, none is. */
const checks: readonly (readonly [TextKey, GitClientState['problem']])[] = [
  ['MODAL_WINDOW___OPTIONS_GIT_CHECK_IF_GIT_CLIENT_IS_AVAILABLE', 'gitClientNotFound'],
  ['MODAL_WINDOW___OPTIONS_GIT_CHECK_IF_GIT_CLIENT_EXECUTABLE_FILE_NAME_VALID', 'gitClientExecutableWrongName'],
  ['MODAL_WINDOW___OPTIONS_GIT_CHECK_IF_GIT_CLIENT_IS_EXECUTABLE', 'gitClientNotExecutable'],
  ['MODAL_WINDOW___OPTIONS_GIT_CHECK_VERSION_OF_GIT_CLIENT', undefined],
];

const Findings = ({ problem, gitVersion, chosen }: GitClientState & { readonly chosen: string }) => {
  const dispatch = useWindowDispatch();
  // The system's own git has its name by itself.
  const made = checks.filter(([, each]) => chosen !== systemGit || each !== 'gitClientExecutableWrongName');
  // The last check carries undefined, so having no problem finds that row and shows the full list.
  // For a custom path with gitClientNotExecutable the index is 2 and slice(0, 3) leaves three
  // rows, the third failed. A problem that no row carries gives -1, and then the list isn't cut.
  const last = made.findIndex(([, each]) => each === problem);
  const notFound = chosen && getText('MODAL_WINDOW___OPTIONS_GIT_GIT_CLIENT_NOT_FOUND', { path: chosen });
  // Goes behind the last row: the version on success, the message with the path when the client
  // isn't found. Other problems give false, which React renders as nothing.
  const result = problem === undefined ? `: ${gitVersion}` : problem === 'gitClientNotFound' && notFound;
  return (
    <ul className="findings">
      {made.slice(0, last < 0 ? undefined : last + 1).map(([text], index, { length }) => {
        const isLast = index === length - 1;
        // Rows before the last have passed, because the list is cut at the failure. Only the last
        // can fail, and it alone offers the log.
        const hasFailed = isLast && problem !== undefined;
        return (
          <li key={text}>
            <Icon name={hasFailed ? 'circleX' : 'circleCheck'} className={`icon ${hasFailed ? 'error' : 'success'}`} />
            <span>
              {wordsOf(text)}
              {isLast && result}
            </span>
            {hasFailed && (
              <Button text="MODAL_WINDOW___OPTIONS_GIT_OPEN_LOG_FILE" onPress={() => dispatch(openLog())} />
            )}
          </li>
        );
      })}
    </ul>
  );
};
