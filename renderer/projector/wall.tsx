import { type ReactNode, useLayoutEffect, useRef } from 'react';

/** Fills the whole screen. Content that does not fit is drawn smaller, so that no child's name is cut off. */
export function Wall({ look, children }: { look: string; children: ReactNode }) {
  const wall = useRef<HTMLElement>(null);
  useLayoutEffect(() => {
    if (wall.current) shrinkToFit(wall.current);
  });
  return (
    <main className={`wall ${look}`} ref={wall}>
      {children}
    </main>
  );
}

function shrinkToFit(wall: HTMLElement): void {
  const fits = (scale: number) => {
    document.documentElement.style.fontSize = `${scale}vh`;
    return wall.scrollHeight <= wall.clientHeight;
  };
  if (fits(1)) return;
  let [fitting, tooLarge] = [0, 1];
  for (let halving = 0; halving < 7; halving += 1) {
    const between = (fitting + tooLarge) / 2;
    if (fits(between)) fitting = between;
    else tooLarge = between;
  }
  fits(fitting);
}
