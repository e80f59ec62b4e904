import StudioEditor from 'views/root/studio-editor/StudioEditor';

/** The editor page. */
export default function Studio() {
  return <StudioEditor />;
}
