import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { play } from '../clips/VideoPlayer';

/** Plays up to `endTime`, or from behind it to the end of the file, and moves the playhead along. */
export function usePlayback(duration: number, endTime: number) {
  const video = useRef<HTMLVideoElement>(null);
  const playhead = useRef<HTMLDivElement>(null);
  const stopsAtEnd = useRef(true);
  const [isPlaying, setPlaying] = useState(false);

  // Past React: this happens at every frame of the display.
  function showTime(time: number) {
    playhead.current?.style.setProperty('left', `${(time / duration) * 100}%`);
  }

  function seek(time: number) {
    if (video.current) video.current.currentTime = time;
    showTime(time);
  }

  function playFrom(time: number) {
    stopsAtEnd.current = time <= endTime;
    seek(time);
    // At the very end, a player would begin anew.
    if (video.current && time < duration) play(video.current);
  }

  const follow = useEffectEvent(() => {
    const player = video.current;
    if (!player) return;
    showTime(player.currentTime);
    if (stopsAtEnd.current && player.currentTime >= endTime) player.pause();
  });

  useEffect(() => {
    if (!isPlaying) return;
    let request = requestAnimationFrame(function step() {
      follow();
      request = requestAnimationFrame(step);
    });
    return () => cancelAnimationFrame(request);
  }, [isPlaying]);

  return {
    isPlaying,
    playhead,
    seek,
    playFrom,
    pause: () => video.current?.pause(),
    videoProps: { ref: video, onPlay: () => setPlaying(true), onPause: () => setPlaying(false) },
  };
}
