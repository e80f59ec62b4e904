/** Such as "1h 5s": what is zero is left out. */
export function formatSecondsToHMS(seconds: number): string {
  const total = Math.round(seconds);
  const amounts = { h: Math.floor(total / 3600), m: Math.floor(total / 60) % 60, s: total % 60 };
  const words = Object.entries(amounts).flatMap(([unit, amount]) =>
    amount > 0 ? amount + unit : [],
  );
  return words.join(' ') || '0s';
}
