/**
 * Draws the logo in the current text colour, and hides it from assistive tools.
 */
export const Logo = () => (
  <svg
    className="logo"
    viewBox="0 0 24 24"
    fill="none"
    stroke="currentColor"
    strokeWidth="2"
    strokeLinecap="round"
    aria-hidden
  >
    <circle cx="8" cy="12" r="6" />
    <path d="M14 12h8.5M14 12l8.5-6M14 12l8.5 6" />
  </svg>
);
