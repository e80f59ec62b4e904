/** Shows nothing. */
export default function Blank() {
  return null;
}
