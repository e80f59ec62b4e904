/** How much of the two colour differences goes into brightness, blue and red. */
type Conversion = Record<'brightness' | 'blue' | 'red', [ofBlue: number, ofRed: number]>;

/** The engine's pictures are BT.709; WebRTC takes a picture that says nothing for BT.601. */
export const to601: Conversion = {
  brightness: [0.0993, 0.1917],
  blue: [0.9899, -0.1107],
  red: [-0.0725, 0.9834],
};

export const to709: Conversion = {
  brightness: [-0.1156, -0.2079],
  blue: [1.0186, 0.1146],
  red: [0.075, 1.0253],
};

/** Changes a planar 4:2:0 picture of limited range in its place. */
export function convertColours(picture: Uint8Array, width: number, height: number, by: Conversion) {
  const planes = new Uint8ClampedArray(picture.buffer, picture.byteOffset, picture.length);
  const fixed = (pair: number[]) => pair.map(share => Math.round(share * 4096));
  const [brightOfBlue, brightOfRed] = fixed(by.brightness);
  const [blueOfBlue, blueOfRed] = fixed(by.blue);
  const [redOfBlue, redOfRed] = fixed(by.red);
  const across = (width + 1) >> 1;
  const redOffset = across * ((height + 1) >> 1);
  let at = width * height;
  for (let top = 0; top < height; top += 2) {
    const below = top + 1 < height ? width : 0;
    for (let left = 0; left < width; left += 2, at++) {
      const blue = planes[at] - 128;
      const red = planes[at + redOffset] - 128;
      planes[at] = 128 + ((blue * blueOfBlue + red * blueOfRed + 2048) >> 12);
      planes[at + redOffset] = 128 + ((blue * redOfBlue + red * redOfRed + 2048) >> 12);
      const more = (blue * brightOfBlue + red * brightOfRed + 2048) >> 12;
      if (more === 0) continue;
      const first = top * width + left;
      planes[first] += more;
      if (below) planes[first + below] += more;
      if (left + 1 === width) continue;
      planes[first + 1] += more;
      if (below) planes[first + below + 1] += more;
    }
  }
}
