/*
 * Keeps what a person types into a connection form and derives the rest from it on each render:
 * the values with defaults, the finished connection and its faults.
 */
import { useState } from 'react';
import { isEqual } from '../../common/records.ts';
import type { ConnectionInfo, ConnectionTemplate } from '../../config/connections/connection.ts';
import { finishConnection, validateConnectionSettings, withDefaults } from '../../config/connections/connectionForm.ts';

/** What has been typed into a form. Faults are marked from the first time that it is judged. */
export const useConnectionForm = (template: ConnectionTemplate, getFirst: () => ConnectionInfo) => {
  // Read once, on the first render; a later getFirst is ignored, so changes are measured against
  // the same start.
  const [first] = useState(getFirst);
  const [typed, setTyped] = useState(first);
  const [isJudged, setJudged] = useState(false);
  // Defaults stay out of the typed state, so filling them in doesn't count as a change.
  const connection = withDefaults(template, typed);
  const finished = finishConnection(template, connection);
  const faults = validateConnectionSettings(template, finished);

  return {
    finished,
    isChanged: !isEqual(typed, first),
    // Returns the faults at once, even though the inputs show them only after the next render.
    judge: () => {
      setJudged(true);
      return faults;
    },
    forInputs: {
      connection,
      faults: isJudged ? faults : [],
      // Merges into the latest state, so two changes before a render both survive.
      onChange: (changes: ConnectionInfo) => setTyped((now) => ({ ...now, ...changes })),
    },
  };
};
