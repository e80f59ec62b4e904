import { renderToStaticMarkup } from 'react-dom/server';
import { expect, test } from 'vitest';
import { Translate } from './Translate';

test.each([
  ['Or <sign-up>join</sign-up>!', 'Or <button type="button" slot="signUp">join</button>!'],
  ['<time>5</time> and <time/>', '[5] and []'],
  ['<p>One <u>two</u></p><b class="x">three</b>', '<p>One two</p><b>three</b>'],
  ['by <script>a()</script><img src="x"/><style>b</style>', 'by a()b'],
  ['<constructor>c</constructor>', 'c'],
  ['Tom & <3 <b>Jerry</b> <i>open', 'Tom &amp; &lt;3 <b>Jerry</b> &lt;i&gt;open'],
  ['&lt;b&gt;a&lt;/b&gt; &#65;&#x42; &#9999999;', '&lt;b&gt;a&lt;/b&gt; AB &amp;#9999999;'],
])('%s', (message, expected) => {
  const html = renderToStaticMarkup(
    <Translate message={message} renderSlots={{ time: text => `[${text}]`, signUp: () => 'lost' }}>
      <button type="button" slot="signUp">
        unseen
      </button>
    </Translate>,
  );
  expect(html).toBe(`<span> ${expected} </span>`);
});
