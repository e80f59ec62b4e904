import styles from './LoadingBars.module.css';

/** Three bars that take turns in fading and shrinking. */
export function LoadingBars({ width }: { width: number }) {
  return (
    <svg className={styles.bars} viewBox="0 0 28 40" width={width} aria-hidden="true">
      {[0, 12, 24].map(x => (
        <rect key={x} x={x} width="4" height="40" rx="2" />
      ))}
    </svg>
  );
}
