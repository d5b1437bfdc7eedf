import { useState } from 'react';
import type { ConnectionInfo, ConnectionTemplate } from '../../config/connections/connection.ts';
import { finishConnection, validateConnectionSettings, withDefaults } from '../../config/connections/connectionForm.ts';

/** What has been typed into a form. Faults are marked from the first time that it is judged. */
export const useConnectionForm = (template: ConnectionTemplate, getFirst: () => ConnectionInfo) => {
  const [typed, setTyped] = useState(getFirst);
  const [isJudged, setJudged] = useState(false);
  const connection = withDefaults(template, typed);
  const finished = finishConnection(template, connection);
  const faults = validateConnectionSettings(template, finished);

  return {
    finished,
    judge: () => {
      setJudged(true);
      return faults;
    },
    forInputs: {
      connection,
      faults: isJudged ? faults : [],
      onChange: (changes: ConnectionInfo) => setTyped((now) => ({ ...now, ...changes })),
    },
  };
};
