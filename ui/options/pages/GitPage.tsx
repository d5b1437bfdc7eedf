import { useState } from 'react';
import type { TextKey } from '../../../config/texts/getText.ts';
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
const detections = {
  '': wordsOf('OPTIONS___MODEL_DETECTION_USUAL'),
  qzvSuffix: '*.qzv.json',
  jsonSuffix: '*.json',
  content: wordsOf('OPTIONS___MODEL_DETECTION_CONTENT'),
};
const sides = {
  keepIncomingChanges: wordsOf('MODAL_WINDOW___OPTIONS_GENERAL_RESOLUTION_STRATEGY_INCOMING'),
  keepLocalChanges: wordsOf('MODAL_WINDOW___OPTIONS_GENERAL_RESOLUTION_STRATEGY_CURRENT'),
};

export const GitPage = ({ draft }: PageProps) => {
  const dispatch = useWindowDispatch();
  const git = partsOf(partsOf(draft)('git'));
  const general = partsOf(partsOf(draft)('general'));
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
        <Diagnostic {...draft.value.git} />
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
        <Check
          label={wordsOf('MODAL_WINDOW___OPTIONS_GIT_OPTIONS_CHECK_FOR_REMOTE_COMMITS_EVERY')}
          {...git('autoDetectRemote')}
        />
        <div className="indented">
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
const Diagnostic = ({ useSystemGitClient, gitBinaryPath }: GitOptions) => {
  const dispatch = useWindowDispatch();
  const chosen = useSystemGitClient ? '' : gitBinaryPath;
  const [found, setFound] = useState<GitClientState & { readonly chosen: string }>();
  const run = async () =>
    setFound({ ...(await dispatch(findGitClient({ useSystemGitClient, gitBinaryPath }))), chosen });
  return (
    <div className="values" role="status">
      <Button text="MODAL_WINDOW___OPTIONS_GIT_RUN_DIAGNOSTIC" onPress={run} />
      {found?.chosen === chosen && (
        <>
          <Icon
            name={found.problem ? 'circleX' : 'circleCheck'}
            className={found.problem ? 'icon error' : 'icon success'}
          />
          {found.problem ? wordsOf(problems[found.problem] ?? 'GIT_ERROR_PROBLEM_WITH_GIT_CLIENT') : found.gitVersion}
        </>
      )}
    </div>
  );
};

const problems: Readonly<Partial<Record<string, TextKey>>> = {
  gitClientNotFound: 'OPTIONS___GIT_CLIENT_NOT_FOUND',
  gitClientNotExecutable: 'OPTIONS___GIT_CLIENT_NOT_EXECUTABLE',
  gitClientExecutableWrongName: 'MODAL_WINDOW___OPTIONS_GIT_CHECK_IF_GIT_CLIENT_EXECUTABLE_FILE_NAME_VALID',
};
