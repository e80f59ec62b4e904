/** The program's icon: a quill's nib in the accent colour. */
export function AppIcon({ size = 16 }: { size?: number }) {
  return (
    <svg width={size} height={size} viewBox="0 0 16 16" aria-hidden="true">
      <rect width="16" height="16" rx="4" fill="#80f5d2" />
      <path
        fill="#09161d"
        fillRule="evenodd"
        d="M8 2l4 5.5-2.6 5.5H6.6L4 7.500zM8 6.800a1.200 1.200 0 1 0 0 2.400 1.200 1.200 0 0 0 0-2.400z"
      />
    </svg>
  );
}
