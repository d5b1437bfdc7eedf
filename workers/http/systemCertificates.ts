import { getCACertificates, setDefaultCACertificates } from 'node:tls';

/**
 * Trusts whom this machine trusts. Many companies look into encrypted traffic, or have servers of their own: their
 * certificates are known to the system, and so to every browser, but not to Node.js.
 */
export const trustSystemCertificates = (): void => {
  if (isDone) return;
  isDone = true;
  setDefaultCACertificates([...new Set([...getCACertificates('default'), ...getCACertificates('system')])]);
};
let isDone = false;
